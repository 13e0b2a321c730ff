import { afterEach, expect, it, onTestFinished, vi } from "vitest";
import type { FeedGeneratorView, PreferenceRecord } from "../../core/wire.ts";
import { createRefusal, makePost } from "../../dataLayer/requests/fixture.ts";
import { SignedOutError } from "../../network/api.ts";
import { comeBackAfter, frames, makeAccount, makeDataLayer } from "../../ui/testKit.ts";
import { openScreen, type ShownScreen } from "../shared/screenTestKit.ts";
import { homeView } from "./home.view.ts";

const feedUri = (name: string) => `at://did:plc:maker/app.bsky.feed.generator/${name}`;
const makeFeed = (uri: string, members: Partial<FeedGeneratorView> = {}): FeedGeneratorView => ({
  uri,
  cid: "cid",
  did: "did:web:feeds.example",
  creator: makeAccount("maker") as FeedGeneratorView["creator"],
  displayName: uri.slice(uri.lastIndexOf("/") + 1),
  indexedAt: "2026-01-01T00:00:00.000Z",
  ...members,
});
const pinning = (...names: string[]): PreferenceRecord[] => [
  {
    $type: "app.bsky.actor.defs#savedFeedsPrefV2",
    items: ["following", ...names].map((name) =>
      name === "following"
        ? { id: name, type: "timeline", value: name, pinned: true }
        : { id: name, type: "feed", value: feedUri(name), pinned: true },
    ),
  },
];
let screen: ShownScreen | undefined;
afterEach(() => {
  vi.restoreAllMocks();
  screen?.hide();
  document.body.replaceChildren();
});

it("loads the timeline, and beside it at most five other feeds, one by one", async () => {
  const asked: string[] = [];
  let running = 0;
  const answer = async (name: string) => {
    asked.push(name);
    if (name !== "following") expect(++running).toBe(1);
    await frames(1);
    if (name !== "following") running--;
    return { feed: [], cursor: null };
  };
  screen = await openScreen(homeView, {
    preferences: pinning("f2", "f3", "f4", "f5", "f6", "f7", "f8"),
    api: {
      getFeedGenerators: async (uris: string[]) => uris.map((uri) => makeFeed(uri)),
      getFollowingFeed: () => answer("following"),
      getFeed: (uri: string) => answer(uri.slice(-2)),
      getProfile: async () => {
        throw new Error("The own profile cannot be read");
      },
    },
  });
  await vi.waitFor(() => expect(asked).toHaveLength(6));
  await frames(4);
  expect(asked.toSorted()).toEqual(["f2", "f3", "f4", "f5", "f6", "following"]);
  const { root } = screen;
  await vi.waitFor(() => expect(root.textContent?.match(/This feed is empty/g)).toHaveLength(6));
  expect(root.querySelectorAll("[class*=skeleton]")).toHaveLength(0);
});

it("asks again for a feed that failed while it was loaded beforehand, once somebody wants to read it", async () => {
  const getFeed = vi
    .fn(async () => ({ feed: [{ post: makePost("anna/1") }], cursor: null }))
    .mockRejectedValueOnce(createRefusal(400));
  const getFollowingFeed = vi.fn().mockRejectedValue(createRefusal(400));
  screen = await openScreen(homeView, {
    preferences: pinning("other"),
    api: {
      getFeedGenerators: async (uris: string[]) => uris.map((uri) => makeFeed(uri)),
      getFollowingFeed,
      getFeed,
    },
  });
  const { root } = screen;
  await vi.waitFor(() => expect(getFeed).toHaveBeenCalledOnce());
  await frames(3);
  expect(getFollowingFeed).toHaveBeenCalledOnce();
  root.querySelector<HTMLElement>("[role=tab]:not([aria-selected=true])")?.click();
  await vi.waitFor(() => expect(root.textContent).toContain("anna/1"));
});

it("shows the people whom somebody follows when nothing is pinned", async () => {
  screen = await openScreen(homeView, {
    api: { getFollowingFeed: async () => ({ feed: [], cursor: null }) },
  });
  await vi.waitFor(() => expect(screen?.root.textContent).toContain("This feed is empty."));
  expect(screen.root.querySelector("[role=tab]")?.textContent).toBe("Following");
});

it("asks anew for what others write, on every return, until somebody has written something", async () => {
  const feed = [{ post: makePost("me/1") }];
  const getFollowingFeed = vi.fn(async () => ({ feed: [...feed], cursor: null }));
  screen = await openScreen(homeView, { api: { getFollowingFeed } });
  await vi.waitFor(() => expect(screen?.root.textContent).toContain("me/1"));
  feed.unshift({ post: makePost("anna/1") });
  for (let visit = 1; visit <= 2; visit++) {
    screen.hide();
    screen.show("restore");
    await vi.waitFor(() => expect(screen?.root.textContent).toContain("anna/1"));
  }
  expect(getFollowingFeed).toHaveBeenCalledTimes(2);
});

it("says how old posts are by now when somebody comes back to the page", async () => {
  const post = { ...makePost("me/1"), indexedAt: new Date().toISOString() };
  screen = await openScreen(homeView, {
    api: { getFollowingFeed: async () => ({ feed: [{ post }], cursor: null }) },
  });
  const readAge = () => screen?.root.querySelector(".post-time")?.textContent;
  await vi.waitFor(() => expect(readAge()).toMatch(/^· \d+[sm]$/));
  comeBackAfter({ days: 2 });
  await vi.waitFor(() => expect(readAge()).toBe("· 2d"));
});

it("leaves a long list of one's own posts whole", async () => {
  const pages = [1, 2].map((page) =>
    Array.from({ length: 31 }, (_, n) => ({ post: makePost(`me/${page}-${n}`) })),
  );
  const dataLayer = makeDataLayer({
    getFollowingFeed: async ({ cursor }: { cursor?: string }) =>
      cursor ? { feed: pages[1], cursor: null } : { feed: pages[0], cursor: "next" },
  });
  for (const _ of pages) await dataLayer.requests.loadNextFeedPage({ type: "timeline", uri: "following" });
  screen = await openScreen(homeView, { context: { dataLayer } });
  await frames(3);
  expect(dataLayer.dataStore.$feeds.get("following")?.feed).toHaveLength(62);
});

it("opens the composer each time that an address asks for a new post, once the window has the focus", async () => {
  const hasFocus = vi.spyOn(document, "hasFocus").mockReturnValue(false);
  const address = window.location.href;
  onTestFinished(() => window.history.replaceState(null, "", address));
  window.history.replaceState(null, "", "/intent/compose?text=Sign");
  const composePost = vi.fn(async (_options: object) => {});
  screen = await openScreen(homeView, {
    api: {
      getSession: async () => makeAccount("me"),
      getProfile: async () => makeAccount("me"),
      getFollowingFeed: async () => ({ feed: [], cursor: null }),
    },
    context: { postComposerService: { composePost } },
    router: { go: async () => {}, currentPath: "/" },
  });
  await vi.waitFor(() => expect(hasFocus).toHaveBeenCalled());
  await frames(3);
  expect(composePost).not.toHaveBeenCalled();
  hasFocus.mockReturnValue(true);
  window.dispatchEvent(new FocusEvent("focus"));
  await vi.waitFor(() => expect(composePost).toHaveBeenCalledOnce());
  screen.hide();
  screen.show();
  await vi.waitFor(() => expect(composePost).toHaveBeenCalledTimes(2));
  expect(composePost).toHaveBeenLastCalledWith(expect.objectContaining({ text: "Sign" }));
});

it.each([
  [502, /View profile/],
  [429, /^(?!.*feed owner).*Try again in a few minutes\./s],
])("of a feed that fails with %i, only who can help is named", async (status, text) => {
  screen = await openScreen(homeView, {
    preferences: pinning("broken").map((record) => ({
      ...record,
      items: "items" in record && Array.isArray(record.items) ? record.items.slice(1) : [],
    })) as PreferenceRecord[],
    api: {
      getFeedGenerators: async (uris: string[]) => uris.map((uri) => makeFeed(uri)),
      getFollowingFeed: async () => ({ feed: [], cursor: null }),
      getFeed: async () => {
        throw createRefusal(status);
      },
    },
  });
  await vi.waitFor(() => expect(screen?.root.querySelector("main")?.textContent).toMatch(text));
});

it("says that one has been signed out, and blames nobody for it", async () => {
  const getFollowingFeed = async () => {
    throw new SignedOutError();
  };
  screen = await openScreen(homeView, { api: { getFollowingFeed } });
  await vi.waitFor(() => expect(screen?.root.textContent).toContain("You have been signed out."));
  expect(screen.root.textContent).not.toContain("feed owner");
});

it("draws the posts that fill the window first, and asks for no further page before all stand there", async () => {
  const idleWork: IdleRequestCallback[] = [];
  vi.spyOn(window, "requestIdleCallback").mockImplementation((work) => idleWork.push(work));
  const getFollowingFeed = vi.fn(async ({ cursor }: { cursor: string }) => ({
    feed: Array.from({ length: 12 }, (_, number) => ({ post: makePost(`anna/${cursor}${number}`) })),
    cursor: cursor ? null : "more",
  }));
  screen = await openScreen(homeView, { api: { getFollowingFeed } });
  const countPosts = () => screen?.root.querySelectorAll(".feed-item").length;
  await vi.waitFor(() => expect(countPosts()).toBe(5));
  await frames(8);
  expect(getFollowingFeed).toHaveBeenCalledTimes(1);
  // Left and opened again before there was a quiet moment.
  screen.hide();
  screen.show("restore");
  expect(countPosts()).toBe(5);
  for (const work of idleWork) work({ didTimeout: false, timeRemaining: () => 10 });
  await vi.waitFor(() => expect(countPosts()).toBe(24));
  expect(screen.root.textContent).toContain("End of feed");
});

it("has the posts that were being read when another page has loaded their feed anew, and at its top the new ones", async () => {
  let count = 0;
  const getFollowingFeed = async () => ({ feed: [{ post: makePost(`anna/${++count}`) }], cursor: null });
  const dataLayer = makeDataLayer({ getFollowingFeed });
  screen = await openScreen(homeView, { context: { dataLayer } });
  await vi.waitFor(() => expect(screen?.root.textContent).toContain("anna/1"));
  screen.hide();
  await dataLayer.requests.loadNextFeedPage({ type: "timeline", uri: "following" }, { reload: true });
  expect(dataLayer.dataStore.$feeds.get("following")?.feed[0]?.post.uri).toContain("/2");
  screen.root.style.height = "5000px";
  window.scrollTo(0, 500);
  screen.show("restore");
  await frames(3);
  expect(screen.root.textContent).toContain("anna/1");
  screen.hide();
  await dataLayer.requests.loadNextFeedPage({ type: "timeline", uri: "following" }, { reload: true });
  window.scrollTo(0, 0);
  screen.show("restore");
  await frames(3);
  expect(screen.root.textContent).toContain("anna/3");
});

it("shows a feed that was chosen beside another page from its top, also when that page never came", async () => {
  const dataLayer = makeDataLayer(
    {
      getFeedGenerators: async (uris: string[]) => uris.map((uri) => makeFeed(uri)),
      getFollowingFeed: async () => ({ feed: [], cursor: null }),
      getFeed: async () => ({ feed: [], cursor: null }),
    },
    { preferences: pinning("other") },
  );
  screen = await openScreen(homeView, { context: { dataLayer } });
  await vi.waitFor(() => expect(screen?.root.querySelectorAll("[role=tab]")).toHaveLength(2));
  screen.root.style.height = "5000px";
  window.scrollTo(0, 800);
  screen.hide();
  dataLayer.mutations.setSelectedFeedUri(feedUri("other"));
  screen.hide();
  screen.show();
  await frames(3);
  expect(window.scrollY).toBe(0);
});

it("leaves people with what they read instead when the tab of the selected feed comes late", async () => {
  const getFeedGenerators = vi
    .fn(async (uris: string[]) => uris.map((uri) => makeFeed(uri)))
    .mockRejectedValueOnce(createRefusal(502));
  const dataLayer = makeDataLayer(
    {
      getFeedGenerators,
      getFollowingFeed: async () => ({ feed: [{ post: makePost("anna/1") }], cursor: null }),
      getFeed: async () => ({ feed: [], cursor: null }),
    },
    { preferences: pinning("other") },
  );
  dataLayer.mutations.setSelectedFeedUri(feedUri("other"));
  screen = await openScreen(homeView, { context: { dataLayer } });
  const { root } = screen;
  await vi.waitFor(() => expect(root.textContent).toContain("anna/1"));
  await dataLayer.requests.tryAgain("loadPinnedItems");
  await vi.waitFor(() => expect(root.querySelectorAll("[role=tab]")).toHaveLength(2));
  await frames(3);
  expect(root.querySelector("[role=tab][aria-selected=true]")?.textContent).toBe("Following");
});
