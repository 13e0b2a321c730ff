import { useMemo } from "preact/hooks";
import { act } from "preact/test-utils";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { clientApi, initClient } from "../../core/api/clients.ts";
import { stubServer } from "../../core/api/testServer.ts";
import { navigate, useLocation } from "../../core/kit/links/router.tsx";
import { clearPage, createPicture, draw, find } from "../../core/kit/testPage.tsx";
import { barPerson, unbarPerson } from "../../core/state/barredPeople.ts";
import { clearEntries } from "../../core/state/entries.ts";
import { type StoredStatus, states } from "../../core/state/states.ts";
import { getStatus, saveStatus, updateStatus } from "../../core/state/statuses.ts";
import { createStatus } from "../../core/state/testStatuses.ts";
import { createAccount } from "../../core/storage/testStorage.ts";
import type { FetchedPage } from "../lists/PagedList.ts";
import { ItemNavigation } from "./lateParts.ts";
import { scrollToTop } from "./scrollToTop.ts";
import { keepWindow, readWindow } from "./storedWindow.ts";
import { Timeline, type TimelineProps } from "./Timeline.tsx";
import { Timeline2 } from "./Timeline2.tsx";
import { TimelineItem } from "./TimelineItem.tsx";

const OWN = "one.example";

const createPost = (id: string, more: object = {}) =>
  createStatus(id, {
    account: { id: "a", acct: "ann", username: "ann" },
    visibility: "public",
    createdAt: "2026-01-01T00:00:00Z",
    mediaAttachments: [],
    language: "en",
    ...more,
  } as object) as StoredStatus;

const give = (...ids: string[]): FetchedPage<StoredStatus> => ({ value: ids.map((id) => createPost(id)) });
const listOnce = (value: StoredStatus[]) => async (isFirst: boolean) =>
  isFirst ? { value } : { done: true };
const getShown = () => [...document.querySelectorAll(".timeline .content")].map((one) => one.textContent);

beforeEach(() => {
  location.hash = "/";
  localStorage.accounts = JSON.stringify([createAccount("me", OWN)]);
  initClient({ instance: OWN, accessToken: `token-me-${OWN}` });
  stubServer(() => undefined);
});
afterEach(() => {
  clearPage();
  vi.unstubAllGlobals();
});

const show = (props: Partial<TimelineProps>) =>
  draw(
    <Timeline id="test" emptyText="Nothing" errorText="Broken" fetchItems={async () => give()} {...props} />,
  );

it.each([
  ["a page that the server lacks", 404, OWN, {}, "Your server can't do this."],
  [
    "a list that is gone",
    404,
    OWN,
    { belongsToOne: true },
    "It doesn't exist, or only some people may see it.",
  ],
  [
    "a server that is asked too much",
    429,
    OWN,
    {},
    "Your server has had too many requests. Try again in 1 minute.",
  ],
  ["a login that the server holds back", 403, OWN, {}, "No"],
  ["a stranger's server", 422, "shut.example", {}, "Login required to see posts from this server."],
  ["another one", 401, "shut.example", {}, "Login required to see posts from this server."],
])("says of %s what is the matter", async (_what, status, instance, props, text) => {
  stubServer(() => Response.json({ error: "No" }, { status }));
  const { list } = clientApi({ instance }).masto.v1.timelines.public;
  show({ fetchItems: async () => ({ value: await list() }), ...props });
  await expect.poll(() => document.querySelector("[role=alert]")?.textContent).toBe(`Broken${text}Try again`);
});

it("of two quick changes of a filter the second one counts, also when it ends the list", async () => {
  const releases: ((page: FetchedPage<StoredStatus>) => void)[] = [];
  const fetchItems = () => new Promise<FetchedPage<StoredStatus>>((resolve) => releases.push(resolve));
  show({ fetchItems, refresh: "first" });
  await expect.poll(() => releases.length).toBe(1);
  await act(async () => releases[0]?.(give("1")));
  show({ fetchItems, refresh: "second" });
  await expect.poll(() => releases.length).toBe(2);
  show({ fetchItems, refresh: "third" });
  await expect.poll(() => releases.length).toBe(3);
  await act(async () => releases[2]?.({ done: true }));
  await act(async () => releases[1]?.(give("2")));
  await expect.poll(() => document.body.textContent).toContain("Nothing");
  expect(getShown()).toEqual([]);
});

it("j goes from picture to picture where only pictures are shown", async () => {
  const mediaAttachments = [{ id: "m", type: "image", previewUrl: createPicture(100), meta: {} }];
  const value = ["1", "2"].map((id) => createPost(id, { mediaAttachments }));
  await ItemNavigation.preload();
  show({ view: "media", fetchItems: listOnce(value) });
  await expect.poll(() => document.querySelectorAll("a.media").length).toBe(2);
  find(".deck-container").focus();
  for (const id of ["1", "2"]) {
    await userEvent.keyboard("j");
    expect(document.activeElement?.getAttribute("href")).toContain(`/s/${id}?`);
  }
});

it("pictures far out of view are given back, and are there again when the reader comes", async () => {
  const mediaAttachments = [{ id: "m", type: "image", previewUrl: createPicture(10), meta: {} }];
  const value = Array.from({ length: 60 }, (_, index) => createPost(`${index}`, { mediaAttachments }));
  draw(
    <div style={{ width: "300px" }}>
      <style>{"#pictures-page { height: 200px; overflow: auto; }"}</style>
      <Timeline id="pictures" view="media" fetchItems={listOnce(value)} />
    </div>,
  );
  const getDrawn = () => [...document.querySelectorAll(".media-post")].map((cell) => cell.childElementCount);
  await expect.poll(() => [getDrawn().length, getDrawn().at(0), getDrawn().at(-1)]).toEqual([60, 1, 0]);
  const column = find("#pictures-page");
  const getHeight = () => find(".timeline-media").offsetHeight;
  const height = getHeight();
  column.scrollTo(0, column.scrollHeight);
  await expect.poll(() => [getDrawn().at(0), getDrawn().at(-1)]).toEqual([0, 1]);
  expect(getHeight()).toBe(height);
});

it("a post keeps the focus when its answer joins it", async () => {
  const first = createPost("1");
  const answer = createPost("2", { inReplyToId: "1", inReplyToAccountId: "b" });
  show({ fetchItems: listOnce([first]), refresh: "first" });
  await expect.poll(getShown).toHaveLength(1);
  const { hash } = find<HTMLAnchorElement>(".timeline-item");
  find(".timeline-item").focus();
  await ItemNavigation.preload();
  show({ fetchItems: listOnce([answer, first]), refresh: "second" });
  await expect.poll(getShown).toHaveLength(2);
  await expect.poll(() => document.activeElement?.getAttribute("href")).toBe(hash);
});

it.each([
  ["and holds it there", true, 860],
  ["where browsers hold no place, as if all above it were there", false, 900],
])("Back finds the list as it was left, without asking again, %s", async (_how, isHeld, place) => {
  const { supports } = CSS;
  const supportsAnchor = (name: string, value?: string) =>
    value === undefined ? supports(name) : name === "overflow-anchor" ? isHeld : supports(name, value);
  vi.spyOn(CSS, "supports").mockImplementation(supportsAnchor);
  const ids = Array.from({ length: 80 }, (_, index) => `${index}`);
  const fetchItems = vi.fn(async (isFirst: boolean) => (isFirst ? give(...ids) : { done: true }));
  // Parts of what stands above the list come later than it, each time anew.
  let heightAbove = 100;
  function Pages() {
    const { pathname } = useLocation();
    const above = <div style={{ height: `${heightAbove}px` }} />;
    return pathname === "/l/1" || pathname === "/l/2" ? (
      <div style={{ height: "400px" }}>
        <Timeline key={pathname} id="kept" fetchItems={fetchItems} timelineStart={above} />
      </div>
    ) : null;
  }
  draw(<Pages />);
  await act(async () => navigate("/l/1"));
  await expect.poll(() => document.querySelectorAll(".timeline-row").length).toBe(80);
  const scrolled = new Promise((resolve) =>
    find("#kept-page").addEventListener("scroll", resolve, { once: true }),
  );
  find("#kept-page").scrollTop = 900;
  await scrolled;
  const count = fetchItems.mock.calls.length;
  // Another page of the same kind is no way back.
  await act(async () => navigate("/l/2"));
  await expect.poll(() => fetchItems.mock.calls.length).toBe(count + 1);
  expect(document.querySelector("#kept-page")?.scrollTop).toBe(0);
  heightAbove = 60;
  await act(async () => {
    history.back();
    await new Promise((resolve) => addEventListener("popstate", resolve, { once: true }));
  });
  await expect.poll(() => document.querySelector("#kept-page")?.scrollTop).toBe(place);
  expect(fetchItems.mock.calls.length).toBe(count + 1);
  // What tidies up leaves the posts of all rows alone, drawn or not.
  const names = ["id", "ids"].map((name) => `[data-state-post-${name}~="${OWN}/79"]`);
  expect(document.querySelector(names.join())).not.toBeNull();
});

it("Back finds also the page that was on its way when the list was left", async () => {
  let release = (_: FetchedPage<StoredStatus>) => {};
  const fetchItems = vi.fn(async (isFirst: boolean) =>
    isFirst
      ? give("1")
      : new Promise<FetchedPage<StoredStatus>>((resolve) => {
          release = resolve;
        }),
  );
  const Pages = () => (useLocation().pathname === "/l/4" ? <Timeline fetchItems={fetchItems} /> : null);
  draw(<Pages />);
  await act(async () => navigate("/l/4"));
  await expect.poll(() => fetchItems.mock.calls.length).toBe(2);
  await act(async () => navigate("/l"));
  release(give("2"));
  await act(async () => {
    history.back();
    await new Promise((resolve) => addEventListener("popstate", resolve, { once: true }));
  });
  await expect.poll(getShown).toHaveLength(2);
  expect(fetchItems.mock.calls.filter(([isFirst]) => isFirst)).toHaveLength(1);
});

it("Back asks again for a page that could not be loaded when the list was left", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const fetchItems = vi
    .fn<TimelineProps["fetchItems"]>(async () => ({ done: true }))
    .mockResolvedValueOnce(give("1"))
    .mockRejectedValueOnce(new TypeError("Failed to fetch"))
    .mockResolvedValueOnce(give("2"));
  const Pages = () => (useLocation().pathname === "/l/5" ? <Timeline fetchItems={fetchItems} /> : null);
  draw(<Pages />);
  await act(async () => navigate("/l/5"));
  await expect.poll(() => document.querySelector("[role=alert]")).not.toBeNull();
  await act(async () => navigate("/l"));
  await act(async () => {
    history.back();
    await new Promise((resolve) => addEventListener("popstate", resolve, { once: true }));
  });
  await expect.poll(getShown).toHaveLength(2);
  expect(document.querySelector("[role=alert]")).toBeNull();
});

it("a reload that fails takes nothing from a list, which goes on by itself and says that newer posts may be missing", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  let release = (_: FetchedPage<StoredStatus>) => {};
  const further = new Promise<FetchedPage<StoredStatus>>((resolve) => {
    release = resolve;
  });
  const fetchItems = vi
    .fn<TimelineProps["fetchItems"]>(async () => ({ done: true }))
    .mockResolvedValueOnce(give("1"))
    .mockReturnValueOnce(further)
    .mockRejectedValueOnce(new TypeError("Failed to fetch"));
  show({ fetchItems, refresh: "first" });
  await expect.poll(() => fetchItems.mock.calls.length).toBe(2);
  show({ fetchItems, refresh: "second" });
  await expect.poll(() => fetchItems.mock.calls.length).toBe(3);
  release(give("2"));
  await expect.poll(getShown).toHaveLength(2);
  expect(find("[role=alert]").textContent).toContain("Broken");
  fetchItems.mockResolvedValueOnce(give("3"));
  act(() => find("[role=alert] button").click());
  await expect.poll(getShown).toEqual(["3"]);
  expect(document.querySelector("[role=alert]")).toBeNull();
});

it("what the user has sent is announced when the list could not be loaded anew, though the check tells of it once", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const fetchItems = vi
    .fn<TimelineProps["fetchItems"]>(async () => give("2"))
    .mockResolvedValueOnce(give("1"))
    .mockResolvedValueOnce({ done: true })
    .mockRejectedValueOnce(new TypeError("Failed to fetch"));
  const checkForUpdates = vi.fn(async () => false).mockResolvedValueOnce(true);
  show({ fetchItems, checkForUpdates, isOwn: true });
  await expect.poll(() => document.body.textContent).toContain("The end.");
  act(() => {
    states.reloadStatusPage++;
  });
  await expect.poll(() => document.querySelector(".updates-button")).not.toBeNull();
  act(() => find(".updates-button").click());
  await expect.poll(getShown).toContain("2");
});

it("a post that newer ones have moved on to the next page, or that a server repeats, stands in the list once", async () => {
  const pages = [give("1", "1", "2"), give("2", "3", "3")];
  show({ fetchItems: async () => pages.shift() ?? { done: true } });
  await expect.poll(() => document.body.textContent).toContain("The end.");
  expect(getShown()).toEqual(["1", "2", "3"]);
});

it("a page of nothing but repeated boosts doesn't end the list", async () => {
  const boost = (id: string) => createPost(id, { reblog: createPost("1") });
  const pages = [[boost("9")], [boost("8")], [createPost("2")]];
  show({ dedupeBoosts: true, fetchItems: async () => ({ value: pages.shift() ?? [] }) });
  await expect.poll(getShown).toHaveLength(2);
});

it("Back brings no false news: the list still knows its newest post", async () => {
  const checks: (string | undefined)[] = [];
  const createSource = () => {
    let newestID: string | undefined;
    return {
      async fetchItems(isFirst: boolean) {
        if (isFirst) newestID = "1";
        return isFirst ? give("1") : { done: true };
      },
      async checkForUpdates() {
        checks.push(newestID);
        return newestID !== "1";
      },
    };
  };
  function Page() {
    const source = useMemo(createSource, []);
    return <Timeline id="kept" checkForUpdatesInterval={20} {...source} />;
  }
  function Pages() {
    return useLocation().pathname === "/l/3" ? <Page /> : null;
  }
  draw(<Pages />);
  await act(async () => navigate("/l/3"));
  await expect.poll(getShown).toHaveLength(1);
  await act(async () => navigate("/l"));
  await act(async () => {
    history.back();
    await new Promise((resolve) => addEventListener("popstate", resolve, { once: true }));
  });
  const before = checks.length;
  await expect.poll(() => checks.length).toBeGreaterThan(before);
  expect(new Set(checks)).toEqual(new Set(["1"]));
});

it("a post that is too long for its place beside others says that there is more", async () => {
  const items = [createPost("1", { content: "<p>Line</p>".repeat(30) }), createPost("2")];
  draw(<TimelineItem status={{ id: ["1", "2"], items, type: "pinned" }} instance={OWN} />);
  const listCuts = () =>
    [...document.querySelectorAll(".status-carousel-link")].map((link) => link.matches(".truncated"));
  await expect.poll(listCuts).toEqual([true, false]);
});

it("boosts that a filter warns of stand last, together; those that it hides take no place", async () => {
  const filtered = (action: string) => [
    { filter: { title: "Leeks", context: ["home"], filterAction: action }, keywordMatches: ["leek"] },
  ];
  const items = [
    createPost("1", { filtered: filtered("warn") }),
    createPost("2"),
    createPost("3", { filtered: filtered("hide") }),
    createPost("4", { filtered: filtered("warn") }),
  ];
  const draws = (posts: StoredStatus[]) =>
    draw(
      <TimelineItem
        status={{ id: posts.map(({ id }) => id), items: posts, type: "boosts" }}
        filterContext="home"
        instance={OWN}
      />,
    );
  draws(items);
  await expect
    .poll(() => document.querySelectorAll(".timeline-item-carousel-group .timeline-item-alt").length)
    .toBe(2);
  expect(find("h3").textContent).toContain("3");
  draws([createPost("3", { filtered: filtered("hide") })]);
  expect(document.querySelector("h3")).toBeNull();
});

it.each([
  ["browsers that hold the place", ""],
  ["others", "none"],
])('whoever reads on after "New posts" stays at their post in %s', async (_which, overflowAnchor) => {
  const posts = Array.from({ length: 40 }, (_, index) => createPost(`${index}`));
  const showFrom = (first: number) => {
    const refresh = `from ${first}`;
    const fetchItems = listOnce(posts.slice(first));
    draw(
      <div style={{ height: "300px", display: "grid" }}>
        <Timeline id="renewed" {...{ refresh, fetchItems }} />
      </div>,
    );
    return expect.poll(() => document.querySelectorAll(".timeline-row").length).toBe(40 - first);
  };
  await showFrom(10);
  const column = find("#renewed-page");
  column.style.overflowAnchor = overflowAnchor;
  column.scrollTop = 400;
  const { top } = column.getBoundingClientRect();
  const read = [...column.querySelectorAll(".timeline-item")].find(
    (item) => item.getBoundingClientRect().top > top,
  );
  const getPlace = () => Math.round(read?.getBoundingClientRect().top ?? 0);
  const place = getPlace();
  await showFrom(5);
  for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
  expect(Math.abs(getPlace() - place)).toBeLessThan(2);
  // Whoever waits at the top sees what is new.
  scrollToTop(column);
  await showFrom(0);
  await expect.poll(() => column.scrollTop).toBe(0);
});

it.each([
  ["Timeline", Timeline],
  ["Timeline2", Timeline2],
])(
  "a new filter is felt in the %s that lies open, and in the one that is opened again",
  async (name, List) => {
    const filter = { title: "Leeks", context: ["home"], filterAction: "hide" };
    const filtered = [{ filter, keywordMatches: ["leek"] }];
    const posts = [createPost("1"), createPost("2"), createPost("3")];
    const fetchItems = async (place?: unknown) => (place === false ? { done: true } : { value: [...posts] });
    const open = () => draw(<List id={`filtered ${name}`} fetchItems={fetchItems} filterContext="home" />);
    open();
    await expect.poll(getShown).toHaveLength(3);
    posts[0] = createPost("1", { filtered });
    act(() => {
      states.filtersChangedAt = Date.now();
    });
    await expect.poll(getShown).toHaveLength(2);
    clearPage();
    posts[1] = createPost("2", { filtered });
    states.filtersChangedAt = Date.now() + 1;
    open();
    await expect.poll(getShown).toHaveLength(1);
  },
);

it("the posts of somebody who is muted leave the lists until that is taken back, also out of a boost, but not a profile", async () => {
  const ann = { id: "a", acct: "ann", username: "ann", url: "https://one.example/@ann" };
  const bob = { ...ann, id: "b", acct: "bob", url: "https://one.example/@bob" };
  const posts = [
    createPost("1", { account: ann, content: "of Ann" }),
    createPost("2", { account: bob, content: "of Bob" }),
    createPost("3", { account: bob, reblog: createPost("4", { account: ann, content: "boosted" }) }),
  ];
  const fetchItems = async (isFirst: boolean) => (isFirst ? { value: posts } : { done: true });
  show({ fetchItems, filterContext: "home" });
  await expect.poll(getShown).toEqual(["of Ann", "of Bob", "boosted"]);
  await act(async () => barPerson(ann));
  await expect.poll(getShown).toEqual(["of Bob"]);
  await act(async () => unbarPerson(ann));
  await expect.poll(getShown).toEqual(["of Ann", "of Bob", "boosted"]);
  await act(async () => barPerson(ann));

  clearPage();
  show({ fetchItems });
  await expect.poll(getShown).toEqual(["of Ann", "of Bob", "boosted"]);

  unbarPerson(ann);
  clearPage();
  draw(<Timeline2 id="paged" fetchItems={async () => ({ value: posts })} filterContext="home" />);
  await expect.poll(getShown).toEqual(["of Ann", "of Bob", "boosted"]);
  await act(async () => barPerson(ann));
  await expect.poll(getShown).toEqual(["of Bob"]);
});

it("the paged timeline still knows after a reload that a boosted post was liked", () => {
  const boost = createPost("2", { reblog: createPost("1") });
  saveStatus(boost, OWN, { sync: true, skipThreading: true, skipUnfurling: true });
  updateStatus("1", OWN, { favourited: true });
  const place = { entries: [boost], minID: "2", maxID: "2", showNewer: false, showOlder: true };
  keepWindow("liked", OWN, { place, updatedAt: Date.now() });
  clearEntries(states.statuses);
  readWindow("liked", OWN);
  expect(getStatus("1", OWN)?.favourited).toBe(true);
});

it("whoever reads on while newer posts are on their way stays where they are by then", async () => {
  const name = (count: number, from: number) =>
    Array.from({ length: count }, (_, index) => `${from - index}`);
  let release = (_: FetchedPage<StoredStatus>) => {};
  const fetchItems = async (place?: object) =>
    place
      ? new Promise<FetchedPage<StoredStatus>>((resolve) => {
          release = resolve;
        })
      : give(...name(20, 120));
  draw(
    <div style={{ height: "300px", display: "grid" }}>
      <Timeline2 id="moving" fetchItems={fetchItems} checkForUpdates={async () => true} />
    </div>,
  );
  await expect.poll(() => document.querySelectorAll(".timeline-row").length).toBe(20);
  act(() => {
    states.reloadStatusPage++;
  });
  await expect.poll(() => document.querySelector('[data-pagination-trigger="prev"]')).not.toBeNull();
  act(() => find('[data-pagination-trigger="prev"]').click());
  const column = find("#moving-page");
  column.scrollTop = 400;
  const read = [...column.querySelectorAll<HTMLElement>(".timeline-item")].find(
    (item) => item.getBoundingClientRect().top > column.getBoundingClientRect().top,
  );
  const top = read?.getBoundingClientRect().top ?? 0;
  await act(async () => release(give(...name(20, 140))));
  await expect.poll(() => document.querySelectorAll(".timeline-row").length).toBe(40);
  expect(Math.abs((read?.getBoundingClientRect().top ?? 0) - top)).toBeLessThan(2);
});

it.each([
  ["Timeline", Timeline],
  ["Timeline2", Timeline2],
])("the first posts that come show by themselves in an empty %s", async (name, List) => {
  let page = give();
  const fetchItems = async (place?: unknown) => (place === false ? { done: true } : page);
  const checkForUpdates = async () => page.value?.length !== 0;
  const more = { fetchItems, checkForUpdates, checkForUpdatesInterval: 20 };
  draw(<List id={`new ${name}`} emptyText="Nothing" {...more} />);
  await expect.poll(() => document.body.textContent).toContain("Nothing");
  page = give("1");
  await expect.poll(getShown).toHaveLength(1);
});

it("whoever turns the phone stays at the same post, also on the way back up", async () => {
  const content = `<p>${"Low tide at noon, and the boats lie in the mud. ".repeat(8)}</p>`;
  const posts = Array.from({ length: 60 }, (_, index) => createPost(`${index}`, { content }));
  const fetchItems = listOnce(posts);
  const turn = (width: number) =>
    draw(
      <div style={{ width: `${width}px`, height: "300px", display: "grid" }}>
        <Timeline id="turned" fetchItems={fetchItems} />
      </div>,
    );
  turn(300);
  await expect.poll(() => document.querySelectorAll(".timeline-row").length).toBe(60);
  const column = find("#turned-page");
  // As in browsers that hold no place by themselves
  column.style.overflowAnchor = "none";
  /** The uppermost post in view stays where it is while the rows around it are drawn. */
  async function expectRest(change: () => void) {
    const { top } = column.getBoundingClientRect();
    const getPlace = (item?: Element) => Math.round((item?.getBoundingClientRect().top ?? 0) - top);
    const isRead = (item: Element) => item.getBoundingClientRect().bottom > top + 20;
    const read = [...column.querySelectorAll(".timeline-item")].find(isRead);
    const place = getPlace(read);
    change();
    for (let frame = 0; frame < 20; frame++) await new Promise(requestAnimationFrame);
    expect(Math.abs(getPlace(read) - place)).toBeLessThan(3);
  }
  // The place is noted a moment after the scrolling.
  await new Promise((resolve) => {
    column.addEventListener("scroll", () => setTimeout(resolve, 300), { once: true });
    column.scrollTo(0, 6000);
  });
  await expectRest(() => turn(900));
  for (let step = 0; step < 8; step++) {
    column.scrollBy(0, -200);
    await expectRest(() => {});
  }
});

it("a list that a block has emptied goes on with what others wrote", async () => {
  const account = { id: "r", acct: "rude", username: "rude", url: "https://one.example/@rude" };
  const flood = Array.from({ length: 80 }, (_, index) => createPost(`${index + 10}`, { account }));
  const fetchItems = vi
    .fn<TimelineProps["fetchItems"]>(async () => ({ done: true }))
    .mockResolvedValueOnce({ value: flood })
    .mockResolvedValueOnce(give("1"));
  draw(
    <div style={{ height: "400px", display: "grid" }}>
      <Timeline fetchItems={fetchItems} filterContext="notifications" />
    </div>,
  );
  await expect.poll(() => document.querySelectorAll(".timeline-row").length).toBe(80);
  expect(fetchItems).toHaveBeenCalledTimes(1);
  await act(async () => barPerson(account));
  await expect.poll(getShown).toEqual(["1"]);
  unbarPerson(account);
});

it("what others write later shows by itself in a list that a block has emptied", async () => {
  const account = { id: "r", acct: "rude", username: "rude", url: "https://one.example/@rude" };
  const value = [createPost("1", { account })];
  const checkForUpdates = async () => value.length > 1;
  const fetchItems = listOnce(value);
  show({ fetchItems, checkForUpdates, checkForUpdatesInterval: 20, filterContext: "home" });
  await expect.poll(getShown).toEqual(["1"]);
  await act(async () => barPerson(account));
  await expect.poll(() => document.body.textContent).toContain("Nothing");
  value.unshift(createPost("2"));
  await expect.poll(getShown).toEqual(["2"]);
  unbarPerson(account);
});
