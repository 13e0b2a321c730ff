/*
 * Browser tests draw the real notifications page against a stubbed server and check what a reader
 * sees: paging, late or odd answers, stable scrolling, filter settings and the way back. Before
 * each test an account and its instance are put into localStorage and a default server is
 * installed, which tests steer through hasOlder and followRequests or replace with their own
 * stubServer call. Requests are recorded, so a test can also check what was sent, or that nothing
 * was. Since drawing and loading are asynchronous, most expectations are retried with vi.waitFor.
 */
import { act } from "preact/test-utils";
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { stubServer, type TestRequest } from "../../core/api/testServer.ts";
import { navigate, useLocation } from "../../core/kit/links/router.tsx";
import { clearPage, draw, find } from "../../core/kit/testPage.tsx";
import { createAccount } from "../../core/storage/testStorage.ts";
import { Mentions } from "./Mentions.tsx";
import { NotificationsPage } from "./NotificationsPage.tsx";
import { loadNotifications } from "./notificationsFeed.ts";

/** Of instance information the client keeps a copy. */
const INSTANCES = { "a.example": { domain: "a.example", version: "4.5.0", apiVersions: { mastodon: 7 } } };
const ANNOUNCEMENT = { id: "1", content: "<p>We move</p>", published_at: "2026-01-01T00:00:00Z", emojis: [] };
/**
 * The "accept" for for_not_following is what the filter test expects to find again after its
 * change has failed.
 */
const POLICY = { for_not_following: "accept", for_new_accounts: "filter", summary: {} };

let requests: TestRequest[];
/**
 * Read at each request for an older page, so a test can change it midway: false answers with
 * status 500, true with group "8".
 */
let hasOlder: boolean;
/**
 * A promise here holds the answer back until the test resolves it.
 */
let followRequests: unknown[] | Promise<unknown[]>;

beforeEach(() => {
  localStorage.accounts = JSON.stringify([createAccount("1", "a.example")]);
  localStorage.instances = JSON.stringify(INSTANCES);
  vi.spyOn(console, "error").mockImplementation(() => {});
  followRequests = [];
  // The order of the branches matters: the request for annual reports has to be caught before the
  // general one for notifications, or it would get a "wink" group instead.
  requests = stubServer(({ url, method }) => {
    if (url.pathname.endsWith("/follow_requests")) return followRequests;
    if (url.pathname.endsWith("/announcements")) return [ANNOUNCEMENT];
    if (url.pathname.endsWith("/policy")) {
      // Reading the policy works, while changing it fails, which the filter test relies on.
      return method === "GET" ? POLICY : Response.json({}, { status: 500 });
    }
    if (url.searchParams.getAll("types[]").includes("annual_report")) {
      const report = { group_key: "y", type: "annual_report", annual_report: { year: "2026" } };
      return { notification_groups: [report] };
    }
    if (method !== "GET" || url.pathname !== "/api/v2/notifications") return [];
    const maxId = url.searchParams.get("max_id");
    if (maxId && !hasOlder) return Response.json({}, { status: 500 });
    const id = maxId ? "8" : "9";
    const group = { group_key: id, type: `wink ${id}`, most_recent_notification_id: id };
    // Only the first page names a next one, so paging ends after group "8".
    const Link = maxId ? "" : '<https://a.example/?max_id=9>; rel="next"';
    return Response.json({ notification_groups: [group] }, { headers: { Link } });
  });
});
afterEach(() => {
  clearPage();
  localStorage.clear();
  vi.unstubAllGlobals();
});

const findButton = (text: string) =>
  [...document.querySelectorAll("button")].find((button) => button.textContent?.includes(text));
/**
 * Throwing makes vi.waitFor try again, so this waits for the button to appear and to be enabled.
 * The click ends the retries and therefore happens once.
 */
const press = (text: string) =>
  vi.waitFor(() => {
    const button = findButton(text);
    if (!button || button.disabled) throw new Error(`"${text}" can't be pressed`);
    button.click();
  });

it("an older page that fails can be asked for again", async () => {
  hasOlder = false;
  draw(<NotificationsPage />);
  await vi.waitFor(() => expect(document.body.textContent).toContain("wink 9"));
  // The failing request has to be on its way before hasOlder changes; otherwise the older page
  // could load at the first attempt and there would be no failure to recover from.
  await vi.waitFor(() => expect(requests.some(({ url }) => url.searchParams.has("max_id"))).toBe(true));
  hasOlder = true;
  await press("Show more…");
  await vi.waitFor(() => expect(document.body.textContent).toContain("wink 8"));
  expect(document.body.textContent).toContain("wink 9");
});

it("follow requests that come a little later push nothing away", async () => {
  // The page waits a second at most, which a busy machine can need for the first drawing.
  const { setTimeout: start } = window;
  // Only a delay of exactly 1000 ms is stretched, to 60,000; others pass unchanged, such as the
  // 100 ms below. The original function is taken beforehand because a call to the stub from within
  // itself would never end.
  vi.stubGlobal("setTimeout", (work: () => void, ms = 0) => start(work, ms === 1000 ? 60_000 : ms));
  // A placeholder until the promise below is created; its executor runs at once, so answer is the
  // real resolve by the time it is called.
  let answer = (_: unknown[]) => {};
  followRequests = new Promise((resolve) => {
    answer = resolve;
  });
  draw(<NotificationsPage />);
  await vi.waitFor(() =>
    expect(requests.some(({ url }) => url.pathname === "/api/v2/notifications")).toBe(true),
  );
  // Gives the notifications, already requested, time to show up too early. Without this pause the
  // next check could pass merely because nothing had been drawn yet.
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(document.body.textContent).not.toMatch(/Announcement|wink 9/);
  answer([]);
  await vi.waitFor(() => expect(document.body.textContent).toMatch(/Announcement.*wink 9/));
});

it("an answer about follow requests that is no list costs nobody their notifications", async () => {
  // An object where a list is expected: it arrives successfully, so this differs from a failed
  // request.
  followRequests = Promise.resolve({} as never);
  draw(<NotificationsPage />);
  await vi.waitFor(() => expect(document.body.textContent).toContain("wink 9"));
});

it("whoever has more follow requests or filtered senders than the server gives at once reaches them all", async () => {
  const createRequest = (id: string) => ({ id, account: { id, acct: `filtered${id}` } });
  const createFollower = (id: string) => ({ id, acct: `follower${id}` });
  // Serves seven entries in two pages: ids 1 to 6 with a link to the next page, then 7 without
  // one. Only the presence of max_id decides, not its value.
  const getPage = (url: URL, create: (id: string) => unknown) => {
    const isFirst = !url.searchParams.has("max_id");
    const Link = isFirst ? `<${url.origin}${url.pathname}?max_id=2>; rel="next"` : "";
    const ids = isFirst ? ["1", "2", "3", "4", "5", "6"] : ["7"];
    return Response.json(ids.map(create), { headers: { Link } });
  };
  stubServer(({ url }) => {
    if (url.pathname.endsWith("/follow_requests")) return getPage(url, createFollower);
    // The total is 7 although the first page brings 6, so the "7 follow requests" awaited below
    // can't come from counting that page.
    if (url.pathname.endsWith("/verify_credentials"))
      return { id: "1", source: { follow_requests_count: 7 } };
    if (url.pathname.endsWith("/notifications/requests")) return getPage(url, createRequest);
    if (url.pathname.endsWith("/policy")) return { summary: { pending_requests_count: 7 } };
    return url.pathname === "/api/v2/notifications" ? { notification_groups: [] } : [];
  });
  draw(<NotificationsPage />);
  await vi.waitFor(() => expect(document.body.textContent).toContain("7 follow requests"));
  for (const [block, last] of [
    [".follow-requests", "follower7"],
    [".filtered-notifications", "filtered7"],
  ] as const) {
    find(`${block} summary`).click();
    const findMore = () => find<HTMLButtonElement>(`${block} .btn.block`);
    await vi.waitFor(() => findMore().click());
    await vi.waitFor(() => expect(find(block).textContent).toContain(last));
    // Seven rows mean that the second page was added to the first without loss or repetition, and
    // the button must go because no further page was named.
    expect(find(block).querySelectorAll("li")).toHaveLength(7);
    expect(document.querySelector(`${block} .btn.block`)).toBeNull();
  }
});

it("a long list keeps only the height of what is far out of view", async () => {
  const groups = Array.from({ length: 60 }, (_, index) => ({
    group_key: `${index}`,
    type: `wink ${index}`,
    most_recent_notification_id: `${index + 100}`,
  }));
  // Requests that ask for certain types get an empty list, so that the 60 groups are delivered for
  // the general request only.
  stubServer(({ url }) =>
    url.pathname === "/api/v2/notifications" && !url.searchParams.has("types[]")
      ? { notification_groups: groups }
      : [],
  );
  draw(
    <>
      <NotificationsPage />
      <style>{"#notifications-page { height: 200px; }"}</style>
    </>,
  );
  const count = (selector: string) => document.querySelectorAll(`.notifications-day ${selector}`).length;
  // All 60 rows exist, but fewer than 40 hold a drawn notification. The page is limited to 200px
  // above so that most rows lie out of view.
  await vi.waitFor(() => expect([count("li"), count(".notification") < 40]).toEqual([60, true]));
  const page = find("#notifications-page");
  const height = page.scrollHeight;
  page.scrollTop = height;
  await vi.waitFor(() => expect(document.body.textContent).toContain("wink 59"));
  // Rows at the end are drawn now and others may have been emptied, yet the total height must be
  // the same, or the scrollbar would jump.
  expect(page.scrollHeight).toBe(height);
});

it("whoever turns the phone or gets new notifications finds each line in its place, also where several name one post", async () => {
  const account = {
    id: "7",
    acct: "ann",
    username: "ann",
    display_name: "Ann",
    url: "https://a.example/@ann",
  };
  // Long enough to wrap over many lines, so that a change of width really changes the height of
  // the rows.
  const content = `<p>${"Low tide at noon, and the boats lie in the mud. ".repeat(8)}</p>`;
  const statuses = ["1", "2"].map((id) => ({ id, account, content }));
  // Indexes divisible by 3 become long "wink" rows, the rest point to post "1" or "2": index 4
  // names post "1", index 5 post "2". So 40 of the 60 groups share two posts, and a place
  // remembered by post alone would be ambiguous.
  const createGroup = (index: number) => ({
    group_key: `${index}`,
    type: index % 3 ? "status" : `wink ${index} ${"and wave ".repeat(60)}`,
    most_recent_notification_id: `${index + 100}`,
    sample_account_ids: ["7"],
    status_id: index % 3 ? `${index % 3}` : undefined,
  });
  const groups = Array.from({ length: 60 }, (_, index) => createGroup(index));
  stubServer(({ url }) =>
    url.pathname === "/api/v2/notifications" && !url.searchParams.has("types[]")
      ? { notification_groups: groups, statuses, accounts: [account] }
      : [],
  );
  // overflow-anchor: none switches off the browser's own scroll anchoring, so that only the page's
  // code can keep a row in place.
  draw(
    <>
      <NotificationsPage />
      <style>{"#notifications-page { height: 300px; width: 300px; overflow-anchor: none; }"}</style>
    </>,
  );
  await vi.waitFor(() => expect(document.querySelectorAll(".notifications-day li")).toHaveLength(60));
  const column = find("#notifications-page");
  const { top } = column.getBoundingClientRect();
  // Takes the first row that reaches more than 20px below the column's top edge, notes its
  // position, makes the change and lets 20 frames pass. The same element must then be less than
  // 3px from where it was, which leaves room for rounding.
  async function expectRest(change: () => unknown = () => {}) {
    const read = [...column.querySelectorAll("li")].find(
      (row) => row.getBoundingClientRect().bottom > top + 20,
    );
    const getPlace = () => Math.round(read?.getBoundingClientRect().top ?? 0);
    const place = getPlace();
    await change();
    for (let frame = 0; frame < 20; frame++) await new Promise(requestAnimationFrame);
    expect(Math.abs(getPlace() - place)).toBeLessThan(3);
  }
  // The place is noted a moment after the scrolling.
  await new Promise((resolve) => {
    column.addEventListener("scroll", () => setTimeout(resolve, 300), { once: true });
    column.scrollTo(0, 8000);
  });
  await expectRest(() => {
    column.style.width = "900px";
  });
  // Moves up by 2400px in total, through rows that may not have been drawn at the new width. With
  // no change passed in, each check finds out whether the row stays put once those above it are
  // drawn.
  for (let step = 0; step < 12; step++) {
    column.scrollBy(0, -200);
    await expectRest();
  }
  // The stub answers with this same array, so the reload below receives 61 groups with the new one
  // on top.
  groups.unshift(createGroup(60));
  await expectRest(() => loadNotifications(true));
  expect(document.querySelectorAll(".notifications-day li")).toHaveLength(61);
});

it("the filters send only what was changed, and a failure brings the old choice back", async () => {
  hasOlder = true;
  draw(<NotificationsPage />);
  const findChoice = () => find<HTMLSelectElement>('select[name="forNotFollowing"]');
  await press("Notifications settings");
  await vi.waitFor(findChoice);
  findChoice().value = "drop";
  await press("Save");
  await vi.waitFor(() => expect(document.body.textContent).toContain("Error:"));
  // Opening the settings reads the policy from the same path, so GET requests have to be left out
  // to find the change.
  const change = requests.find(({ url, method }) => url.pathname.endsWith("/policy") && method !== "GET");
  expect([change?.method, change?.body]).toEqual(["PATCH", { for_not_following: "drop" }]);
  await press("Notifications settings");
  await vi.waitFor(() => expect(findChoice().value).toBe("accept"));
});

it("Back finds the notifications as they were left, and what was chosen for the mentions", async () => {
  // Then they begin with the yearly report.
  vi.useFakeTimers({ toFake: ["Date"], now: new Date("2026-12-10T12:00:00") });
  onTestFinished(() => void vi.useRealTimers());
  hasOlder = true;
  const onlyFollowings = () => find<HTMLInputElement>(".mentions-bar input");
  // Each path mounts its own page and unmounts the other, so whatever is found again after going
  // back must have been kept outside the components.
  function Pages() {
    const { pathname } = useLocation();
    if (pathname === "/notifications") {
      return (
        <>
          <NotificationsPage />
          <style>{"#notifications-page { height: 160px; }"}</style>
        </>
      );
    }
    return pathname === "/mentions" ? <Mentions /> : null;
  }
  // Adding the listener after history.back() is early enough, since popstate is fired later and
  // not during the call.
  const goBack = () =>
    act(async () => {
      history.back();
      await new Promise((resolve) => addEventListener("popstate", resolve, { once: true }));
    });
  draw(<Pages />);
  await act(async () => navigate("/notifications"));
  await vi.waitFor(() => expect(document.body.textContent).toContain("wink 8"));
  // Waits for the scroll event, so that the page has had the chance to notice position 40 before
  // it is left.
  await new Promise((resolve) => {
    find("#notifications-page").addEventListener("scroll", resolve, { once: true });
    find("#notifications-page").scrollTop = 40;
  });
  // Counts the requests that carry exclude_types[]. The number must be above zero before leaving
  // and the same at the end, which shows that going back draws what was kept instead of loading it
  // again.
  const count = () => requests.filter(({ url }) => url.searchParams.has("exclude_types[]")).length;
  const before = count();
  expect(before).toBeGreaterThan(0);
  await act(async () => navigate("/mentions"));
  act(() => onlyFollowings().click());
  // Pages draws nothing for this path, so the mentions are unmounted as well. One step back leads
  // to them and a second one to the notifications.
  await act(async () => navigate("/l"));
  await goBack();
  expect(onlyFollowings().checked).toBe(true);
  await goBack();
  expect(document.body.textContent).toMatch(/Wrapstodon.*wink 9.*wink 8/);
  expect(find("#notifications-page").scrollTop).toBe(40);
  expect(count()).toBe(before);
});
