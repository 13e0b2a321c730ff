/*
 * Opens the catch-up in a real browser against a stubbed server and reads the result back from the
 * DOM. Some tests keep posts with storeCatchup, put the record's id in the location hash and draw
 * the page; others let the posts be fetched from a home timeline they answer themselves; the last
 * ones draw a single CatchupPostPeek. The stub and the hash have to be in place before the page is
 * drawn, since it reads the id and asks the server as soon as it is there. An account is signed in
 * before each test.
 */
import { act } from "preact/test-utils";
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { initClient } from "../../core/api/clients.ts";
import { stubServer } from "../../core/api/testServer.ts";
import type { FilterDecision } from "../../core/content/filters.ts";
import { clearPage, createPicture, draw, find } from "../../core/kit/testPage.tsx";
import { barPerson, unbarPerson } from "../../core/state/barredPeople.ts";
import { createStatus } from "../../core/state/testStatuses.ts";
import { type Preferences, setPreferences } from "../../core/storage/preferences.ts";
import { createAccount } from "../../core/storage/testStorage.ts";
import { passTime } from "../../core/util/testClock.ts";
import { Catchup } from "./Catchup.tsx";
import { CatchupPostPeek } from "./CatchupPostPeek.tsx";
import { formatCatchupDate } from "./CatchupStart.tsx";
import type { CatchupPost } from "./catchupPosts.ts";
import { fetchCatchupPosts, listCatchups, removeCatchup, storeCatchup } from "./catchupRecords.ts";

const OWN = "one.example";

/**
 * Whatever is in more comes last and so replaces a default. Unless it brings another createdAt,
 * all posts share one moment, and their order then rests on how they were listed. The empty
 * displayName leaves the username as the name.
 */
const createPost = (author: string, more: object = {}) =>
  createStatus(`by ${author}`, {
    account: {
      id: author,
      acct: author,
      username: author,
      displayName: "",
      url: `https://${OWN}/@${author}`,
    },
    content: `Words of ${author}`,
    createdAt: "2026-01-01T00:00:00Z",
    ...more,
  } as object) as CatchupPost;

beforeEach(() => {
  localStorage.accounts = JSON.stringify([createAccount("me", OWN)]);
  initClient({ instance: OWN, accessToken: `token-me-${OWN}` });
});
afterEach(() => {
  clearPage();
  setPreferences({});
  vi.unstubAllGlobals();
});

it("a kept catch-up shows nobody who was blocked since, before the page was loaded or in it", async () => {
  const [ann, bob] = [createPost("ann"), createPost("bob")];
  // Only cleo comes back as blocked. She is the boosted author in dan's post, so that line has to
  // go although dan himself is not blocked.
  stubServer(({ url }) =>
    url.pathname.endsWith("/relationships")
      ? url.searchParams.getAll("id[]").map((id) => ({ id, blocking: id === "cleo" }))
      : undefined,
  );
  // An end of 0 makes the record older than the ten minutes within which the page trusts its posts
  // as they are, so it asks for the relationships before it shows any line.
  const id = await storeCatchup([createPost("dan", { reblog: createPost("cleo") }), bob, ann], null, 0);
  location.hash = `#/catchup?id=${id}`;
  draw(<Catchup />);
  const getLines = () => [...document.querySelectorAll(".post-peek-html")].map((line) => line.textContent);
  await expect.poll(getLines).toEqual(["Words of ann", "Words of bob"]);
  // The page is already drawn here, so the line has to leave without a reload. Since act waits for
  // the redraw, the lines can be read at once instead of being polled.
  await act(async () => barPerson(bob.account));
  expect(getLines()).toEqual(["Words of ann"]);
  await act(async () => unbarPerson(bob.account));
  expect(getLines()).toHaveLength(2);
});

it("a post that came late from its server doesn't end a catch-up, and one that is repeated counts once", async () => {
  // Only setTimeout is faked; dates and promises go on as usual.
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const address = `https://${OWN}/api/v1/timelines/home`;
  // Page 1 begins with a post from 03:00, long before the start at 10:00, yet the 10:40 and 10:30
  // after it and the 10:10 of page 2 still belong to the catch-up. The 10:50 comes three times and
  // may be counted once.
  const pages = [
    ["10:50", "10:50"],
    ["03:00", "10:50", "10:40", "10:30"],
    ["10:10", "09:50"],
    ["09:40"],
    ["09:30"],
  ];
  stubServer(({ url }) => {
    if (!url.pathname.endsWith("/home")) return [];
    // The first request has no max_id, and Number(null) is 0, so it gets page 0. The Link header
    // then leads to 1, 2 and so on.
    const index = Number(url.searchParams.get("max_id"));
    const posts = (pages[index] ?? []).map((time) => ({
      id: time,
      created_at: `2026-01-01T${time}:00Z`,
      account: { id: "ann", acct: "ann" },
      content: "",
    }));
    // A next page is named even after the last one, so a missing link can't be what ends the
    // fetching.
    return Response.json(posts, { headers: { Link: `<${address}?max_id=${index + 1}>; rel="next"` } });
  });
  const onEnd = vi.fn();
  // Not awaited: a pause made with setTimeout ends only when passTime below moves the clock.
  void fetchCatchupPosts(Date.parse("2026-01-01T10:00:00Z")).then(({ posts }) =>
    onEnd(posts.map(({ id }) => id)),
  );
  await passTime(60_000);
  // Time goes on for a browser that is slow to read the pages.
  await vi.waitFor(() => expect(onEnd).toHaveBeenCalledWith(["10:50", "10:40", "10:30", "10:10"]));
});

it("the next catch-up also reaches what one that broke off has left out", async () => {
  // The complete catch-up ended two days ago, and the only post that the next one gets is an hour
  // old.
  const [wholeEnd, postedAt] = [Date.now() - 172_800_000, Date.now() - 3_600_000];
  await storeCatchup([createPost("ann")], null, wholeEnd);
  let pageCount = 0;
  stubServer(({ url }) => {
    if (!url.pathname.endsWith("/home")) return [];
    // The first page arrives and the second fails, so there is a post to keep along with an error.
    // The record then starts at that post's date instead of at the hours asked for.
    if (++pageCount > 1) return Response.json({}, { status: 502 });
    const account = { id: "bob", acct: "bob", username: "bob", display_name: "" };
    return [{ id: "9", created_at: new Date(postedAt).toISOString(), account, content: "" }];
  });
  location.hash = "#/catchup";
  draw(<Catchup />);
  await page.getByRole("slider").fill("12");
  await page.getByRole("button", { name: "Catch up", exact: true }).click();
  await expect.poll(() => location.hash).toContain("id=");
  expect((await listCatchups())[0]).toMatchObject({ count: 1, startAt: postedAt });
  location.hash = "#/catchup";
  await page.getByRole("slider").fill("13");
  // The date has to be the end of the complete catch-up. With the end of the broken one, the hours
  // between the two would be left out for good.
  const choice = page.getByText(`Until the last catch-up (${formatCatchupDate(wholeEnd)})`);
  await expect.element(choice).toBeVisible();
});

it("a device whose clock is a day ahead finds the posts of the last hour, and is set right without missing any", async () => {
  const toISO = (ms: number) => new Date(ms).toISOString();
  const serverTime = Date.now() - 86_400_000;
  stubServer(({ url }) => {
    if (!url.pathname.endsWith("/home")) return [];
    const account = { id: "bob", acct: "bob", username: "bob", display_name: "" };
    // Ten minutes old for the server, but a day and ten minutes for this device. Measured by the
    // device's clock alone it would fall outside the hour asked for below.
    const post = { id: "9", created_at: toISO(serverTime - 600_000), account, content: "" };
    // The reset time lies 200 seconds after the server's present, which shows how far this device
    // is ahead.
    return Response.json([post], { headers: { "X-RateLimit-Reset": toISO(serverTime + 200_000), Link: "" } });
  });
  expect((await fetchCatchupPosts(Date.now() - 3_600_000)).posts).toHaveLength(1);

  // The second end lies a day in the future, as if it had been kept while the clock was ahead. It
  // must not pass for the last catch-up, so the date looked for below is that of the first.
  for (const endAt of [serverTime, Date.now() + 86_400_000]) {
    const id = await storeCatchup([createPost("ann")], null, endAt);
    onTestFinished(() => removeCatchup(id));
  }
  location.hash = "#/catchup";
  draw(<Catchup />);
  await page.getByRole("slider").fill("13");
  await expect
    .element(page.getByText(`Until the last catch-up (${formatCatchupDate(serverTime)})`))
    .toBeVisible();
});

it("a catch-up that failed is tried again for the same hours", async () => {
  await storeCatchup([createPost("ann")], null, Date.now() - 172_800_000);
  // Not even the first page arrives, so nothing is kept and the page goes back to its start.
  stubServer(({ url }) => (url.pathname.endsWith("/home") ? Response.json({}, { status: 502 }) : []));
  location.hash = "#/catchup";
  draw(<Catchup />);
  await page.getByRole("slider").fill("13");
  await page.getByLabelText("Until the last catch-up").click();
  await page.getByRole("button", { name: "Catch up", exact: true }).click();
  await expect.element(page.getByText("Unable to load posts.").first()).toBeVisible();
  // The start form is gone while posts are loading. Its choices survive because the page holds
  // them, not the form.
  await expect.element(page.getByRole("slider")).toHaveValue("13");
  await expect.element(page.getByLabelText("Until the last catch-up")).not.toBeChecked();
});

it("somebody without a display name, or a damaged post, costs nobody the other lines", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  stubServer(() => []);
  const [ann, bob] = [createPost("ann"), createPost("bob")];
  const nameless = { ...bob, account: { ...bob.account, displayName: null } } as unknown as CatchupPost;
  // A string stands where a list of attachments belongs. Eve's line is missing below, while the
  // other two are drawn.
  const damaged = createPost("eve", { mediaAttachments: "none" });
  const id = await storeCatchup([ann, nameless, damaged], null, 0);
  location.hash = `#/catchup?id=${id}`;
  draw(<Catchup />);
  const getLines = () => [...document.querySelectorAll(".post-peek-html")].map((line) => line.textContent);
  await expect.poll(getLines).toEqual(["Words of bob", "Words of ann"]);
});

it("a thread that was written within one second is read from its first post, or backwards from its last", async () => {
  stubServer(() => []);
  // As the server lists them
  const id = await storeCatchup(
    ["third", "second", "first"].map((name) => createPost(name)),
    null,
    0,
  );
  location.hash = `#/catchup?id=${id}`;
  draw(<Catchup />);
  const getLines = () => [...document.querySelectorAll(".post-peek-html")].map((line) => line.textContent);
  await expect.poll(getLines).toEqual(["Words of first", "Words of second", "Words of third"]);
  // With equal dates, a stable sort would give the same order both ways, so ties have to be turned
  // round too.
  act(() => find('input[name="catchup-sort-createdAt"]').click());
  await expect.poll(getLines).toEqual(["Words of third", "Words of second", "Words of first"]);
});

it("an arrow key changes no choice, and somebody without posts in a category is not half chosen there", async () => {
  stubServer(() => []);
  const posts = ["ann", "bob"].map((name) => createPost(name));
  const reply = createPost("eve", { inReplyToId: "9", inReplyToAccountId: "dan" });
  const id = await storeCatchup([reply, ...posts.reverse()], null, 0);
  location.hash = `#/catchup?id=${id}`;
  draw(<Catchup />);
  const getLines = () => [...document.querySelectorAll(".post-peek-html")].map((line) => line.textContent);
  await expect.poll(getLines).toHaveLength(3);
  const author = find('.filter-author input[type="radio"]');
  // A click made by script doesn't move the focus, and the keys pressed below go to whatever has
  // it.
  author.focus();
  act(() => author.click());
  await expect.poll(getLines).toEqual(["Words of ann"]);
  // In a group of radio buttons an arrow key would choose the next one, here another author.
  await userEvent.keyboard("{ArrowRight}{ArrowDown}");
  expect(getLines()).toEqual(["Words of ann"]);
  // Ann wrote no replies. Her choice has to end with the change of category, or the list would be
  // empty.
  act(() => find('input[name="catchup-category-replies"]').click());
  await expect.poll(getLines).toEqual(["Words of eve"]);
  expect(document.body.textContent).not.toContain("Show all authors");
  expect(find<HTMLInputElement>('input[name="catchup-group-account"]').disabled).toBe(false);
});

const blurred: FilterDecision = { action: "blur", titles: ["x"], titlesStr: "x" };

// Each row gives the preferences, what the post has besides a picture, the filter's decision, and
// whether the picture is drawn. Opening texts doesn't open sensitive pictures, and a blurring
// filter wins even over "show_all".
it.each<[string, Preferences, object, FilterDecision | undefined, boolean]>([
  ["a plain picture", {}, {}, undefined, true],
  ["one that lies covered like all", { "reading:expand:media": "hide_all" }, {}, undefined, false],
  [
    "a sensitive one beside open texts",
    { "reading:expand:spoilers": true },
    { sensitive: true },
    undefined,
    false,
  ],
  ["a sensitive one of all", { "reading:expand:media": "show_all" }, { sensitive: true }, undefined, true],
  ["one that a filter covers", { "reading:expand:media": "show_all" }, {}, blurred, false],
])("shows %s as the timelines do", (_name, preferences, more, filterInfo, isShown) => {
  setPreferences(preferences);
  const mediaAttachments = [{ id: "1", type: "image", previewUrl: createPicture(4) }];
  draw(<CatchupPostPeek post={createPost("ann", { mediaAttachments, ...more })} filterInfo={filterInfo} />);
  expect(Boolean(document.querySelector(".post-peek img"))).toBe(isShown);
});

it("the lines of a post stand apart in its one line", () => {
  const content = "<p>Bread<br>Butter</p><ul><li>Jam</li><li>Honey</li></ul>";
  draw(<CatchupPostPeek post={createPost("ann", { content })} />);
  // textContent knows nothing of layout, so without real whitespace between the lines this would
  // read "BreadButter".
  const words = document.querySelector(".post-peek-content")?.textContent?.trim().split(/\s+/);
  expect(words).toEqual(["Bread", "Butter", "Jam", "Honey"]);
});

it("of a text as long as a book a line holds the beginning", () => {
  // 600,000 characters go in. The markup may hold less than a twelfth of that, but at least the
  // first 100 words.
  draw(<CatchupPostPeek post={createPost("ann", { content: `<p>${"Bread ".repeat(100_000)}</p>` })} />);
  expect(document.querySelector(".post-peek")?.outerHTML.length).toBeLessThan(50_000);
  expect(document.querySelector(".post-peek-html")?.textContent).toMatch(/^(Bread ){100}/);
});

it("a quoted post ends right before its mark", () => {
  localStorage.instances = JSON.stringify({ [OWN]: { domain: OWN, apiVersions: { mastodon: 7 } } });
  onTestFinished(() => localStorage.removeItem("instances"));
  const quote = { state: "accepted", quotedStatus: createPost("bob", { content: "<p>Jam</p><p>Honey</p>" }) };
  draw(<CatchupPostPeek post={createPost("ann", { quote })} />);
  // An exact comparison: one space between the paragraphs, and none after the last, where the
  // closing mark follows.
  expect(document.querySelector("q")?.textContent).toBe("Jam Honey");
});

it.each([
  ["Latin words", { content: "Bread" }, "ltr"],
  ["Persian words", { content: "نان" }, "rtl"],
  ["a Persian warning", { content: "Bread", spoilerText: "نان" }, "rtl"],
])("%s begin where their language does, and are cut at their end", (_name, more, direction) => {
  // The surroundings run the opposite way, so a direction that was merely inherited would fail. In
  // the last row the warning decides, although the content is Latin.
  draw(
    <div dir={direction === "ltr" ? "rtl" : "ltr"}>
      <CatchupPostPeek isThread post={createPost("ann", more)} />
    </div>,
  );
  expect(getComputedStyle(find(".post-peek-content")).direction).toBe(direction);
});
