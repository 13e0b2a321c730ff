/*
 * Runs the loaders against an api made up by each test, and checks what they leave in the data
 * store and in the status of the request. Where the order of answers matters, `HeldAnswers` keeps
 * every call open until the test releases it by its number, counted from 0 in the order of asking.
 * A call must have been made before it can be answered, so `settle()` often stands between
 * starting a load and releasing its answer. Other tests give fixed answers or refusals and look at
 * what is kept, merged or dropped.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { FeedViewPost, NotificationView } from "../core/wire.ts";
import { ApiError } from "../network/api.ts";
import {
  createRefusal,
  HeldAnswers,
  makePost,
  makeProfile,
  postUri,
  settle,
  setUpRequests,
} from "./requests/fixture.ts";

/**
 * Gives a function, to be used as an api method. Inside a stub that refuses only some arguments it
 * is therefore called at once, as in `refuse(400, "InvalidRequest")()`.
 */
const refuse = (status: number, error: string) => () => Promise.reject(createRefusal(status, { error }));
const feedOf = (...names: string[]): FeedViewPost[] => names.map((name) => ({ post: makePost(name) }));

beforeEach(() => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => {
  vi.restoreAllMocks();
  // Needed for the test that turns on fake timers; left on, they would stop the clock for those
  // after it.
  vi.useRealTimers();
});

describe("the status of a request", () => {
  it("holds the server's refusal until the same request succeeds", async () => {
    const answers = new HeldAnswers<object>();
    const getTrends = vi.fn<() => Promise<object>>(refuse(500, "InternalServerError"));
    const requests = setUpRequests({ api: { getTrends } });
    const status = () => requests.statusStore.$statuses.get("loadTrends");
    expect(status()).toEqual({ loading: false, error: null });
    // Read anew at each call, so the same helper shows the status before, during and after a load.
    await requests.loadTrends();
    expect(status()).toEqual({ loading: false, error: expect.any(ApiError) });

    // Held back, so that the status can be seen while the second load runs: the old error stays
    // beside `loading: true` and goes only with the success.
    getTrends.mockImplementation(answers.ask);
    const loading = requests.loadTrends();
    expect(status()).toEqual({ loading: true, error: expect.any(ApiError) });
    // Two trends share the link "/a". The first of them is kept, so topic "2" is missing from the
    // store.
    answers.release(0, { trends: [{ link: "/a", topic: "1" }, { link: "/b" }, { link: "/a", topic: "2" }] });
    await loading;
    expect(requests.getStatus("loadTrends")).toEqual({ loading: false, error: null });
    expect(requests.dataStore.$trends.get()).toEqual([{ link: "/a", topic: "1" }, { link: "/b" }]);
  });

  it("passes on what is no refusal", async () => {
    const requests = setUpRequests();
    // An unknown type raises a plain Error, not an ApiError, so the tracker rejects instead of
    // giving undefined. The status records it all the same, under an id that ends in the feed's
    // URI.
    const loading = requests.loadNextFeedPage({ type: "shelf", uri: "x" });
    await expect(loading).rejects.toThrow("Unknown pinned item type: shelf");
    expect(requests.getStatus("loadNextFeedPage-x").error).toBeInstanceOf(Error);
  });
});

describe("feeds", () => {
  it("shows a page to plugins before it is written, and drops one that a reload overtook", async () => {
    const answers = new HeldAnswers<object>();
    const announced: unknown[] = [];
    const requests = setUpRequests({
      api: { getFollowingFeed: answers.ask },
      onFeedLoaded: async (data) => {
        // The length is read from the store at the moment of the call. It is undefined in the
        // expectation below because the first page has not been written by then.
        announced.push([data, requests.dataStore.$feeds.get("following")?.feed.length]);
      },
    });
    const timeline = { type: "timeline", uri: "following" };
    const shown = () => requests.dataStore.$feeds.get("following")?.feed.map(({ post }) => post.uri);
    const first = requests.loadNextFeedPage(timeline);
    await settle();
    const firstPage = { feed: feedOf("a/1"), cursor: "2" };
    answers.release(0, firstPage);
    await first;
    expect(announced).toEqual([[{ feedURI: "following", feed: firstPage, reload: false }, undefined]]);

    const next = requests.loadNextFeedPage(timeline);
    // Started while the next page is still open: that page is call 1, the reload call 2.
    const reload = requests.loadNextFeedPage(timeline, { reload: true });
    await settle();
    // The reload is answered first. The page released after it continues the list that the reload
    // has replaced, so appending a/2 behind a/3 would mix two lists.
    answers.release(2, { feed: feedOf("a/3"), cursor: "other" });
    await reload;
    answers.release(1, { feed: feedOf("a/2"), cursor: "3" });
    await next;
    expect(shown()).toEqual([postUri("a/3")]);
    expect(requests.dataStore.$posts.get(postUri("a/2"))).not.toBeNull();

    // Nor does a page that was left replace what another one shows.
    const late = requests.loadNextFeedPage(timeline, { reload: true, isWanted: () => false });
    await settle();
    answers.release(3, { feed: feedOf("a/4") });
    await late;
    expect(shown()).toEqual([postUri("a/3")]);
  });

  it("shows a page without the previews of a chat service that never answers", async () => {
    // Before the load starts, so that its time limit for the previews runs on the fake clock and
    // the test needn't wait in real time.
    vi.useFakeTimers();
    const uri = "https://bsky.app/chat/abcdefg";
    const embed = { $type: "app.bsky.embed.external#view", external: { uri, title: "", description: "" } };
    // This promise never settles. If the load waited for it without a limit, `await loading` below
    // would hang.
    const getJoinLinkPreviews = vi.fn(() => new Promise(() => {}));
    const feed = [{ post: makePost("a/1", { embed } as object) }];
    const requests = setUpRequests({
      api: { getFollowingFeed: async () => ({ feed }), getJoinLinkPreviews },
    });
    const loading = requests.loadNextFeedPage({ type: "timeline", uri: "following" });
    // The async form also lets promises run between timers, which the load needs to get as far as
    // asking for the previews.
    await vi.advanceTimersByTimeAsync(10_000);
    await loading;
    // Without this the test would also pass if the link in the embed had not been recognised and
    // nothing had been asked.
    expect(getJoinLinkPreviews).toHaveBeenCalled();
    expect(requests.dataStore.$feeds.get("following")?.feed).toHaveLength(1);
  });

  it("builds the pinned items from what loads, in the saved order", async () => {
    const list = { uri: "at://a/app.bsky.graph.list/1", name: "Friends" };
    const cats = { uri: "at://a.test/app.bsky.feed.generator/cats" };
    const pin = (type: string, value: string) => ({ id: value, type, value, pinned: true });
    const requests = setUpRequests({
      preferences: [
        {
          $type: "app.bsky.actor.defs#savedFeedsPrefV2",
          items: [
            pin("list", "at://a/app.bsky.graph.list/gone"),
            pin("timeline", "following"),
            pin("feed", cats.uri),
            pin("feed", "at://a.test/app.bsky.feed.generator/gone"),
            pin("feed", "https://example.com/feed"),
            pin("list", list.uri),
          ],
        },
      ],
      api: {
        // One URI of another kind makes the stub refuse the whole batch, so cats can only appear
        // if the https entry is not sent along with it. The generator that is gone is simply
        // absent from the answer.
        getFeedGenerators: async (uris: string[]) =>
          uris.every((uri) => uri.startsWith("at://")) ? [cats] : refuse(400, "InvalidRequest")(),
        // The list that is gone is refused with a 400. Unlike the 502 in the next test, this
        // doesn't make the load fail: the entry is left out and the rest keeps its saved order.
        getList: async (uri: string) =>
          uri === list.uri ? { list, items: [] } : refuse(400, "InvalidRequest")(),
      },
    });
    await requests.loadPinnedItems();
    expect(requests.dataStore.$pinnedItems.get()).toEqual([
      { type: "timeline", data: { uri: "following", displayName: "Following" } },
      { type: "feed", data: cats },
      { type: "list", data: list },
    ]);
  });

  it("shows the other tabs while a pinned list gets no answer, and asks for it again", async () => {
    const uri = "at://a/app.bsky.graph.list/1";
    const items = [
      { id: "1", type: "timeline", value: "following", pinned: true },
      { id: "2", type: "list", value: uri, pinned: true },
    ];
    // Only the first call fails; later ones find the list, until another failure is queued further
    // down.
    const getList = vi
      .fn(async () => ({ list: { uri }, items: [] }))
      .mockImplementationOnce(refuse(502, "x"));
    const requests = setUpRequests({
      preferences: [{ $type: "app.bsky.actor.defs#savedFeedsPrefV2", items }],
      api: { getList },
    });
    const shown = () => requests.dataStore.$pinnedItems.get()?.map(({ data }) => data.uri);
    const { $selectedFeedUri } = requests.dataStore;
    // The selected tab is the very one that fails to load. Were the selection moved to another tab
    // on the way, the last expectation would show it.
    $selectedFeedUri.set(uri);
    // The load rejects, and yet the store has been filled: what could be had is written before the
    // failure is passed on.
    await expect(requests.loadPinnedItems()).rejects.toThrow("502");
    expect(shown()).toEqual(["following"]);
    await requests.tryAgain("loadPinnedItems");
    expect(shown()).toEqual(["following", uri]);
    // Once it is known it stays.
    getList.mockImplementationOnce(refuse(502, "x"));
    // The failure is the same as the first, but now the store knows the list, so its tab is kept
    // instead of dropped.
    await expect(requests.loadPinnedItems()).rejects.toThrow("502");
    expect([shown(), $selectedFeedUri.get()]).toEqual([["following", uri], uri]);
  });

  it("leaves the timeline readable while the pinned feeds can't be had", async () => {
    const feed = { uri: "at://a.test/app.bsky.feed.generator/cats" };
    // All pinned feeds are asked for in one call, so its failure takes every feed tab with it. The
    // timeline is shown without it.
    const getFeedGenerators = vi.fn(async () => [feed]).mockImplementationOnce(refuse(501, "x"));
    const items = [
      { id: "1", type: "feed", value: feed.uri, pinned: true },
      { id: "2", type: "timeline", value: "following", pinned: true },
    ];
    const requests = setUpRequests({
      preferences: [{ $type: "app.bsky.actor.defs#savedFeedsPrefV2", items }],
      api: { getFeedGenerators },
    });
    const shown = () => requests.dataStore.$pinnedItems.get()?.map(({ data }) => data.uri);
    await expect(requests.loadPinnedItems()).rejects.toThrow("501");
    expect(shown()).toEqual(["following"]);
    // A 501 is not repeated by the tracker on its own, but its entry stays for the reader's wish,
    // which this call stands for.
    await requests.tryAgain("loadPinnedItems");
    // The feed returns to its saved place in front of the timeline, and is not added at the end.
    expect(shown()).toEqual([feed.uri, "following"]);
    getFeedGenerators.mockImplementationOnce(refuse(502, "x"));
    await expect(requests.loadPinnedItems()).rejects.toThrow("502");
    expect(shown()).toEqual([feed.uri, "following"]);
  });

  it("doesn't bring back a tab that was unpinned while the tabs were loading", async () => {
    const answers = new HeldAnswers<object[]>();
    const uris = ["at://a.test/app.bsky.feed.generator/1", "at://a.test/app.bsky.feed.generator/2"];
    const [unpinned = "", kept = ""] = uris;
    const items = uris.map((value) => ({ id: value, type: "feed", value, pinned: true }));
    const requests = setUpRequests({
      preferences: [{ $type: "app.bsky.actor.defs#savedFeedsPrefV2", items }],
      api: { getFeedGenerators: answers.ask },
    });
    const loading = requests.loadPinnedItems();
    await settle();
    const before = await requests.requirePreferences();
    // From here on the preferences lack the first feed, while call 0, which asked for both, is
    // still open. This is what an unpinning in the middle of a load looks like to the loader.
    vi.spyOn(requests.preferencesProvider, "requirePreferences").mockResolvedValue(
      before.unpinFeed(unpinned),
    );
    answers.release(
      0,
      uris.map((uri) => ({ uri })),
    );
    // The answer to call 0 no longer fits the preferences, so the load asks again for what is
    // pinned now. That has to happen before call 1 can be released.
    await settle();
    answers.release(1, [{ uri: kept }]);
    await loading;
    expect(requests.dataStore.$pinnedItems.get()).toEqual([{ type: "feed", data: { uri: kept } }]);
  });

  it("fetches what the hashtag's replies answer to", async () => {
    const getPosts = vi.fn(async () => [makePost("b/1")]);
    const searchPosts = vi.fn(async (_query: string) => ({
      posts: [makePost("a/1", { parent: "b/1" }), makePost("a/2")],
    }));
    const requests = setUpRequests({ api: { searchPosts, getPosts } });
    await requests.loadHashtagFeed("cats", "top");
    // Only a/1 has a parent, so one URI is asked for. The parent goes into the store of posts but
    // not into the feed, which keeps its two results.
    expect(getPosts).toHaveBeenCalledExactlyOnceWith([postUri("b/1")], expect.anything());
    expect(requests.dataStore.$hashtagFeeds.get("cats-top")?.posts).toHaveLength(2);
    expect(requests.dataStore.$posts.has(postUri("b/1"))).toBe(true);
    getPosts.mockImplementation(refuse(431, "x"));
    await requests.loadHashtagFeed("cats", "latest");
    expect(requests.dataStore.$hashtagFeeds.get("cats-latest")?.posts).toHaveLength(2);
    await requests.loadHashtagFeed("$AAPL", "top");
    // A plain tag is searched for with "#" in front; one that begins with "$" is passed on as it
    // stands.
    expect(searchPosts.mock.calls.map(([query]) => query)).toEqual(["#cats", "#cats", "$AAPL"]);
  });
});

describe("what posts depend on", () => {
  it("marks a blocked quote unavailable only when its record is gone", async () => {
    const quoting = (name: string, uri: string) => {
      const record = { $type: "app.bsky.embed.record#viewBlocked" as const, uri, blocked: true as const };
      const author = { did: "did:plc:x" };
      return makePost(name, {
        embed: { $type: "app.bsky.embed.record#view", record: { ...record, author } },
      });
    };
    const requests = setUpRequests({
      api: {
        // Tells the first question from later ones: whoever asks for the quoted posts themselves
        // gets nothing, so only `getRecord` can say whether they still exist.
        getPosts: async (uris: string[]) =>
          uris.includes(postUri("a/1"))
            ? [quoting("a/1", postUri("x/gone")), quoting("a/2", postUri("x/hidden"))]
            : [],
        // A blocked view looks the same for both quotes. RecordNotFound means that the record is
        // gone; any record that is found means that the post exists and is merely hidden from this
        // reader.
        getRecord: async (uri: string) =>
          uri === postUri("x/gone") ? refuse(400, "RecordNotFound")() : { uri, value: {} },
      },
    });
    await requests.loadPosts([postUri("a/1"), postUri("a/2")]);
    expect([...requests.dataStore.$unavailablePosts.keys()]).toEqual([postUri("x/gone")]);
    expect(requests.dataStore.$posts.size).toBe(2);
  });
});

describe("searches", () => {
  it("shows the answer to the newest query only", async () => {
    const answers = new HeldAnswers<object>();
    const requests = setUpRequests({ api: { searchProfiles: answers.ask } });
    const searches = ["c", "ca", "cat"].map((query) => requests.loadProfileSearch(query));
    // Answers are released by number, so all three queries must have reached the api first.
    await vi.waitFor(() => expect(answers.count).toBe(3));
    await settle();
    // The newest query is answered first and the older ones after it, each of which would
    // overwrite the result if it were let through.
    for (const index of [2, 0, 1]) {
      answers.release(index, { actors: [makeProfile(`did:plc:${index}`)] });
      await settle();
    }
    await Promise.all(searches);
    const found = () => requests.dataStore.$profileSearchResults.get()?.actors.map(({ did }) => did);
    expect(found()).toEqual(["did:plc:2"]);

    const late = requests.loadProfileSearch("dog");
    await settle();
    // Awaited while no answer has been released, so an empty query has to finish without one. It
    // also overtakes "dog", whose answer must not fill the cleared results.
    await requests.loadProfileSearch("");
    answers.release(3, { actors: [makeProfile("did:plc:late")] });
    await late;
    expect(found()).toBeUndefined();
  });

  it("appends further posts, each once, and starts afresh without a cursor", async () => {
    // The second page repeats a/1 and adds a/2. Merged, that makes two posts and not three.
    const searchPosts = vi.fn(async (_query: string, { cursor }: { cursor?: string }) => ({
      posts: [makePost("a/1"), ...(cursor ? [makePost("a/2")] : [])],
      cursor: cursor ? undefined : "next",
    }));
    const requests = setUpRequests({ api: { searchPosts } });
    const results = () => requests.dataStore.$postSearchResultsLatest.get()?.posts.length;
    await requests.loadPostSearchLatest("cat");
    await requests.loadPostSearchLatest("cat", { cursor: "next" });
    expect(results()).toBe(2);
    const again = requests.loadPostSearchLatest("dog");
    // Checked before the load is awaited: the results for "cat" are gone as soon as another query
    // starts, so they are never shown under "dog".
    expect(results()).toBeUndefined();
    await again;
    expect(results()).toBe(1);
  });

  it("stops asking for GIFs when the service repeats itself", async () => {
    const pages = [
      { results: [{ id: "1" }], next: 24 },
      { results: [{ id: "1" }, { id: "2" }], next: "48" },
      { results: [{ id: "2" }], next: "72" },
    ];
    // Each call takes the next page whatever its cursor, so the loads below must run one after
    // another.
    const requests = setUpRequests({ api: { getFeaturedGifs: async () => pages.shift() } });
    const shown = () => {
      const found = requests.dataStore.$gifResults.get();
      return [found?.gifs.map((gif) => gif.id), found?.cursor];
    };
    await requests.loadGifs("");
    // The service gave `next` as a number here, and the store holds it as a string, like the later
    // ones.
    expect(shown()).toEqual([["1"], "24"]);
    await requests.loadGifs("", { cursor: "24" });
    expect(shown()).toEqual([["1", "2"], "48"]);
    await requests.loadGifs("", { cursor: "48" });
    // The third page brings only GIF 2, which is already there. Its `next` of "72" is dropped in
    // favour of null, or scrolling would go on asking without end.
    expect(shown()).toEqual([["1", "2"], null]);
  });
});

it("loads the posts that notifications speak of, and notes when they were last seen", async () => {
  const getPosts = vi.fn(async () => []);
  const notification = (reason: string, members: Partial<NotificationView>): NotificationView => ({
    uri: `at://${reason}`,
    cid: "cid",
    author: makeProfile("did:plc:a"),
    reason,
    record: {},
    isRead: false,
    indexedAt: "2026-01-01T00:00:00.000Z",
    ...members,
  });
  // Only the like has a subject, so the second page causes no call to `getPosts`. The time last
  // seen is taken from the first page; "later" must not replace it.
  const pages = [
    { notifications: [notification("like", { reasonSubject: "at://mine" })], cursor: "2", seenAt: "then" },
    { notifications: [notification("follow", {})], seenAt: "later" },
  ];
  const requests = setUpRequests({ api: { getNotifications: async () => pages.shift(), getPosts } });
  await requests.loadNotifications();
  await requests.loadNotifications();
  expect(getPosts).toHaveBeenCalledExactlyOnceWith(["at://mine"], expect.anything());
  expect(requests.dataStore.$notificationsLastSeenAt.get()).toBe("then");
  // The post that was asked for didn't come back, and its notification is kept nevertheless.
  expect(requests.dataStore.$notifications.get()?.notifications).toHaveLength(2);
});

describe("people", () => {
  it("falls back to the account's own profile record", async () => {
    const api = {
      getSession: async () => ({ did: "did:plc:me", handle: "me.example" }),
      getProfile: refuse(502, "UpstreamFailure"),
      getProfileRecord: refuse(400, "RecordNotFound"),
    };
    const requests = setUpRequests({ api });
    await requests.loadCurrentUser();
    // The profile and the record are both refused here, so what remains is the did and handle of
    // the session. `isPartial` marks a user put together this way.
    expect(requests.dataStore.$currentUser.get()).toMatchObject({
      did: "did:plc:me",
      handle: "me.example",
      isPartial: true,
      labels: [],
    });
  });

  it("knows who is signed in, and why nobody sees them, when the account is suspended", async () => {
    const api = {
      session: { did: "did:plc:me" },
      getSession: refuse(400, "InvalidRequest"),
      getProfile: refuse(400, "AccountTakedown"),
      getProfileRecord: refuse(400, "RepoTakendown"),
    };
    const requests = setUpRequests({ api });
    await requests.loadCurrentUser();
    const user = requests.dataStore.$currentUser.get();
    expect(user).toMatchObject({ did: "did:plc:me", suspension: expect.stringContaining("suspended") });
  });

  it("replaces likes without a cursor, and appends with one", async () => {
    // The cursor is worked into the did, so each page brings a different person: "first" without a
    // cursor, "next" with one.
    const getLikes = async (_uri: string, { cursor }: { cursor?: string }) => ({
      likes: [{ actor: makeProfile(`did:plc:${cursor ?? "first"}`) }],
      cursor: "next",
    });
    const requests = setUpRequests({ api: { getLikes } });
    const count = () => requests.dataStore.$postLikes.get("at://post")?.likes.length;
    await requests.loadPostLikes("at://post");
    await requests.loadPostLikes("at://post", { cursor: "next" });
    expect(count()).toBe(2);
    // The server offers a cursor each time, but only the caller's counts: without one, the two
    // likes give way to the single one of the first page.
    await requests.loadPostLikes("at://post");
    expect(count()).toBe(1);
    // The profile came with the second page and outlives the like that has just been replaced.
    expect(requests.dataStore.$profiles.has("did:plc:next")).toBe(true);
  });

  it("doesn't load a complete list again unless told to", async () => {
    // The answer has no cursor, which makes the list complete after one load.
    const getActorFeeds = vi.fn(async () => ({ feeds: [{ uri: "at://feed" }] }));
    const requests = setUpRequests({ api: { getActorFeeds } });
    await requests.loadActorFeeds("did:plc:a");
    await requests.loadActorFeeds("did:plc:a");
    expect(getActorFeeds).toHaveBeenCalledTimes(1);
    await requests.loadActorFeeds("did:plc:a", { reload: true });
    // One feed and not two: a reload replaces the list instead of appending to it.
    expect(requests.dataStore.$actorFeeds.get("did:plc:a")?.feeds).toHaveLength(1);
    expect(getActorFeeds).toHaveBeenCalledTimes(2);
  });
});
