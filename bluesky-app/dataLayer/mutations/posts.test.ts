/*
 * Checks likes, reposts, bookmarks, hiding, deleting and feed feedback from the tap to the
 * server's answer and beyond. Most server calls hang until the test releases an answer by its
 * index, so a test can look at the screen while a change is still pending, let answers arrive in
 * another order, or make them fail. The array calls tells what was really asked, read() gives the
 * post as the screen shows it, and dataStore.$posts holds what has been confirmed. Many tests end
 * by checking that no patch is left over.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { FeedViewPost, PostView } from "../../core/wire.ts";
import { setUpDerived } from "../derived/fixture.ts";
import type { PostLoaderDeps } from "../requests/deps.ts";
import { createFeedLoaders } from "../requests/feedLoaders.ts";
import { createOutage, HeldAnswers, makePost, makeProfile, settle } from "../requests/fixture.ts";
import { createPostMutations } from "./posts.ts";

const me = makeProfile("did:plc:me");
/**
 * Each count starts at 2, so an added like reads 3, one counted twice would read 4, and one
 * removed too often would read 1.
 */
const post = makePost("a/1", { likeCount: 2, repostCount: 2, bookmarkCount: 2 });
const recordUri = "at://did:plc:me/collection/1";

beforeEach(() => {
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** Every server call waits until the test releases it, and is noted when it is made. */
function setUp() {
  const calls: string[] = [];
  // One row of answers serves the different calls together: index 1 is the second call made,
  // whatever its kind. An answer can also be released before its call is made.
  const answers = new HeldAnswers<object | Error>();
  const ask =
    (name: string, nameRecord: (view: PostView) => unknown = () => "") =>
    async (view: PostView) => {
      // Noted before the wait, so a call that has no answer yet is already in the list.
      calls.push(`${name} ${nameRecord(view) ?? ""}`.trim());
      const answer = await answers.ask();
      // An error is released like any other answer and thrown here, which makes the call fail at a
      // moment that the test picks.
      if (answer instanceof Error) throw answer;
      return answer;
    };
  const setup = setUpDerived({
    api: {
      createLikeRecord: ask("like"),
      deleteLikeRecord: ask("unlike", (view) => view.viewer?.like),
      createRepostRecord: ask("repost"),
      deleteRepostRecord: ask("unrepost", (view) => view.viewer?.repost),
      createBookmark: ask("bookmark"),
      deleteBookmark: ask("unbookmark"),
      // Answers at once and without the new bookmark, like a list that was read too early.
      getBookmarks: async () => ({ bookmarks: [] }),
      deletePost: ask("delete"),
      sendInteractions: async (interactions: object[], proxy: string) => {
        calls.push(`${JSON.stringify(interactions)} to ${proxy}`);
        throw new Error("away");
      },
    },
  });
  setup.dataStore.setPosts([post]);
  setup.dataStore.$currentUser.set(me);
  // Reads anew at each call, since a view taken earlier wouldn't show later taps.
  const read = () => setup.derived.$hydratedPosts.get(post.uri) as PostView;
  return { ...setup, calls, answers, read, operations: createPostMutations(setup) };
}

// Runs the same tests for three kinds of change. Bookmarks differ in two ways that the tests
// branch on: the viewer has a plain true instead of a record URI, and a removal names no record.
describe.each([
  { add: "addLike", remove: "removeLike", viewer: "like", count: "likeCount", calls: ["like", "unlike"] },
  {
    add: "createRepost",
    remove: "deleteRepost",
    viewer: "repost",
    count: "repostCount",
    calls: ["repost", "unrepost"],
  },
  {
    add: "addBookmark",
    remove: "removeBookmark",
    viewer: "bookmarked",
    count: "bookmarkCount",
    calls: ["bookmark", "unbookmark"],
  },
] as const)("$add", ({ add, remove, viewer, count, calls: [create, del] }) => {
  // Puts flag and count side by side, as in [true, 3], because the two must change together.
  const look = (view: PostView) => [Boolean(view.viewer?.[viewer]), view[count]];

  it("shows at once, stays so, and is taken back by a second tap before the first answer", async () => {
    const { operations, answers, calls, read, countPatches, watchRemovals } = setUp();
    const removals = watchRemovals(() => look(read()));
    const taps = [operations[add](read())];
    // There has been no await yet, so this can't come from the server.
    expect(look(read())).toEqual([true, 3]);
    taps.push(operations[remove](read()));
    expect(look(read())).toEqual([false, 2]);
    await settle();
    // The removal waits for the first answer, since that brings the URI of the record to delete.
    expect(calls).toEqual([create]);
    answers.release(0, { uri: recordUri, cid: "cid" });
    await settle();
    expect(calls).toEqual([create, viewer === "bookmarked" ? del : `${del} ${recordUri}`]);
    answers.release(1, {});
    await Promise.all(taps);
    expect(look(read())).toEqual([false, 2]);
    // Each tap has its own patch. Equal views around both removals mean that the store had taken
    // over the change before the patch went, so nothing flickers.
    expect(removals).toHaveLength(2);
    for (const { before, after } of removals) expect(after).toEqual(before);
    expect(countPatches()).toBe(0);
  });

  it("makes one record of two taps that were quicker than the screen", async () => {
    const { operations, answers, calls, read, countPatches } = setUp();
    // Both taps get the same old view, in which nothing is added yet, as happens when the screen
    // hasn't been drawn again. The count must still be 3 and not 4.
    const taps = [operations[add](post), operations[add](post)];
    expect(look(read())).toEqual([true, 3]);
    answers.release(0, { uri: recordUri, cid: "cid" });
    await settle();
    // Saving a post twice is harmless: the server keeps one bookmark.
    answers.release(1, {});
    await Promise.all(taps);
    expect(calls).toHaveLength(viewer === "bookmarked" ? 2 : 1);
    expect([look(read()), countPatches()]).toEqual([[true, 3], 0]);
  });

  it("asks the server only for the first and the last of many taps", async () => {
    const { operations, answers, calls, read, countPatches } = setUp();
    // Even taps add and odd ones remove. The last is number 19, a removal, so the post ends as it
    // began. The eighteen taps in between must not reach the server.
    const taps = Array.from({ length: 20 }, (_, tap) => operations[tap % 2 ? remove : add](read()));
    expect(look(read())).toEqual([false, 2]);
    answers.release(0, { uri: recordUri, cid: "cid" });
    // The skipped taps have to pass through first, so this waits for the second call instead of a
    // single settle.
    await vi.waitFor(() => expect(calls).toHaveLength(2));
    answers.release(1, {});
    await Promise.all(taps);
    expect(calls).toHaveLength(2);
    expect([look(read()), countPatches()]).toEqual([[false, 2], 0]);
  });

  it("stays the only record when its removal fails and the user wants it back", async () => {
    const { operations, answers, calls, read, dataStore } = setUp();
    // The count of 2 includes the user's own record here, which is why the end result is [true, 2]
    // and not 3.
    dataStore.setPosts([{ ...post, viewer: { [viewer]: viewer === "bookmarked" ? true : recordUri } }]);
    const removing = operations[remove](read());
    const adding = operations[add](read());
    answers.release(0, new Error("away"));
    await expect(removing).rejects.toThrow("away");
    answers.release(1, {});
    await adding;
    // After the failed removal the record still exists, so a like or repost has nothing to create
    // and the second answer stays unused. A bookmark is simply sent again.
    expect(calls).toHaveLength(viewer === "bookmarked" ? 2 : 1);
    expect(look(read())).toEqual([true, 2]);
  });

  it("leaves nothing behind when it fails, and nothing to remove either", async () => {
    const { operations, answers, calls, read, countPatches, dataStore } = setUp();
    const adding = operations[add](read());
    const removing = viewer === "bookmarked" ? undefined : operations[remove](read());
    answers.release(0, new Error("away"));
    await expect(adding).rejects.toThrow("away");
    // Resolves although the change before it failed: with no record made there is nothing to
    // delete, and the user has what was asked for.
    await removing;
    expect(calls).toEqual([create]);
    // The very same object, so the failed change never touched the store.
    expect(dataStore.$posts.get(post.uri)).toBe(post);
    expect(countPatches()).toBe(0);
  });

  it("isn't counted twice when a reload has brought it already, nor where there is no count", async () => {
    const { operations, answers, read, dataStore } = setUp();
    const adding = operations[add](read());
    // A load that overtakes the answer: it has the record and the count of 3 already. The
    // confirmation must then leave the object as it is.
    const reloaded = {
      ...post,
      viewer: { [viewer]: viewer === "bookmarked" ? true : recordUri },
      [count]: 3,
    };
    dataStore.setPosts([reloaded]);
    answers.release(0, { uri: recordUri });
    await adding;
    expect(dataStore.$posts.get(post.uri)).toBe(reloaded);

    // This post has no counts and isn't in the store either. It gets stored with the viewer's
    // flag, but a count of 1 would be made up.
    const uncounted = makePost("b/1");
    const another = operations[add](uncounted);
    answers.release(1, { uri: recordUri });
    await another;
    expect(dataStore.$posts.get(uncounted.uri)).toMatchObject({ viewer: { [viewer]: expect.anything() } });
    expect(dataStore.$posts.get(uncounted.uri)).not.toHaveProperty(count);
  });

  it("holds for a while against answers that don't know of it yet, and so does its removal", async () => {
    // Only the clock that measures the age of a change is faked. Real timers keep running, so
    // waiting for promises works as usual.
    vi.useFakeTimers({ toFake: ["performance"] });
    const { operations, answers, calls, read, dataStore } = setUp();
    const adding = operations[add](post);
    answers.release(0, { uri: recordUri });
    await adding;
    dataStore.setPosts([post]);
    expect(look(read())).toEqual([true, 3]);
    const added = dataStore.$posts.get(post.uri) as PostView;
    // This view has the change in it, so it must come back as the same object instead of being
    // counted up to 4.
    dataStore.setPosts([added]);
    expect(dataStore.$posts.get(post.uri)).toBe(added);

    const removing = operations[remove](read());
    answers.release(1, {});
    await removing;
    expect(calls).toHaveLength(2);
    // An answer takes its time on a poor line.
    vi.advanceTimersByTime(70_000);
    // The first view still has the record and goes from 3 to 2. The second never had it and must
    // stay at 2 instead of dropping to 1.
    for (const view of [added, post]) {
      dataStore.setPosts([view]);
      expect(look(read())).toEqual([false, 2]);
    }
    // Later on an answer knows better: the user has other devices.
    vi.advanceTimersByTime(10_000);
    // 80 seconds after the removal it no longer holds, whereas at 70 it did. A shorter time would
    // let slow answers bring the record back, a longer one would hide what was done elsewhere.
    dataStore.setPosts([added]);
    expect(look(read())).toEqual([true, 3]);
  });
});

describe("a like whose change gets no answer", () => {
  it("is asked for once more, and then known", async () => {
    const { operations, answers, calls, read } = setUp();
    const liking = operations.addLike(read());
    answers.release(0, createOutage());
    await settle();
    // The patch stays during the second try. Its value is merely truthy; the real URI comes with
    // the answer.
    expect(read().viewer?.like).toBeTruthy();
    answers.release(1, { uri: recordUri, cid: "cid" });
    await liking;
    expect([calls, read().viewer?.like]).toEqual([["like", "like"], recordUri]);
  });

  // Both tries of the like get lost, so the removal has no URI to delete. It sends "like" a third
  // time and removes the record that this answer names.
  it("is found and removed when it was taken back meanwhile", async () => {
    const { operations, answers, calls, read } = setUp();
    const liking = operations.addLike(read());
    const unliking = operations.removeLike(read());
    answers.release(0, createOutage());
    await settle();
    answers.release(1, createOutage());
    await expect(liking).rejects.toThrow("Failed to fetch");
    answers.release(2, { uri: recordUri, cid: "cid" });
    await settle();
    answers.release(3, {});
    await unliking;
    expect(calls).toEqual(["like", "like", "like", `unlike ${recordUri}`]);
  });

  it("is made anew when it was wanted back and its removal had arrived", async () => {
    const { operations, answers, calls, read, dataStore, api } = setUp();
    // Finding no record stands for a removal that did arrive although both of its answers were
    // lost. The like can't rely on the old URI then and has to create a record.
    Object.assign(api, { findRecord: async () => null });
    dataStore.setPosts([{ ...post, viewer: { like: recordUri } }]);
    const unliking = operations.removeLike(read());
    const liking = operations.addLike(read());
    answers.release(0, createOutage());
    await settle();
    answers.release(1, createOutage());
    await expect(unliking).rejects.toThrow("Failed to fetch");
    await settle();
    // A different URI, to tell the new record from the old one. The count is 2 again: one less for
    // the removal, one more for the new like.
    answers.release(2, { uri: `${recordUri}0`, cid: "cid" });
    await liking;
    expect(calls).toEqual([`unlike ${recordUri}`, `unlike ${recordUri}`, "like"]);
    expect(read()).toMatchObject({ viewer: { like: `${recordUri}0` }, likeCount: 2 });
  });
});

it("keeps what only this screen knows out of the store", async () => {
  const { operations, answers, dataStore } = setUp();
  // Not in the store, so the view passed in is all there is to store. Its repostCount of 5
  // includes the pending repost, which isn't confirmed; hence 4 is kept, while the confirmed like
  // makes 2 out of 1.
  const unknown = makePost("b/1", { likeCount: 1, repostCount: 5 });
  const shown: PostView = {
    ...unknown,
    author: { ...unknown.author, blurLabel: null, viewer: { following: "fake following" } },
    viewer: { repost: "fake repost", isHidden: true, hasMutedWord: true },
    badgeLabels: [],
  };
  const liking = operations.addLike(shown);
  answers.release(0, { uri: recordUri });
  await liking;
  expect(dataStore.$posts.get(unknown.uri)).toEqual({
    ...unknown,
    author: { ...unknown.author, viewer: {} },
    viewer: { like: recordUri },
    likeCount: 2,
    repostCount: 4,
  });
});

describe("loaded feeds", () => {
  const uris = (feed: readonly FeedViewPost[] | undefined) => feed?.map((item) => item.post.uri);
  const other = makePost("me/1");

  it("of likes and bookmarks take a new post once", async () => {
    const { operations, answers, dataStore, ...setup } = setUp();
    const loaders = createFeedLoaders({
      ...setup,
      dataStore,
      requireLabelers: async () => [],
      _storePostsWithParents: async () => {},
    } as unknown as PostLoaderDeps);
    dataStore.$authorFeeds.set("did:plc:me-likes", { feed: [{ post: other }], cursor: "next" });
    dataStore.$bookmarks.set({ bookmarks: [], cursor: "next" });
    // The first round makes two calls, the second just one: the like already has its record, but
    // the bookmark is sent again. That is why three answers are released, and the removal below
    // takes index 3.
    for (let time = 0; time < 2; time++) {
      const changes = [operations.addLike(post), operations.addBookmark(post)];
      for (let index = 0; index < 3; index++) answers.release(index, { uri: recordUri });
      await Promise.all(changes);
    }
    const likes = dataStore.$authorFeeds.get("did:plc:me-likes");
    expect(uris(likes?.feed)).toEqual([post.uri, other.uri]);
    expect(likes?.cursor).toBe("next");
    // Also when the list was asked for before.
    await loaders.loadBookmarks({ reload: true });
    // The reload answered with an empty list, so the bookmark is there because the recent change
    // was laid over it.
    expect(dataStore.$bookmarks.get()?.bookmarks).toHaveLength(1);
    const removing = operations.removeBookmark(post);
    answers.release(3, {});
    await removing;
    expect(dataStore.$bookmarks.get()?.bookmarks).toHaveLength(0);
  });

  // The post is in the feed twice after the repost, once with the user as the reason and once by
  // itself. Undoing must tell them apart by that reason, not by the post's URI.
  it("of the user's posts take a repost below the pinned post, and lose only that", async () => {
    const { operations, answers, dataStore, read } = setUp();
    const feed: FeedViewPost[] = [
      { post: other, reason: { $type: "app.bsky.feed.defs#reasonPin" } },
      { post },
    ];
    dataStore.$authorFeeds.set("did:plc:me-posts", { feed, cursor: null });
    const reposting = operations.createRepost(post);
    answers.release(0, { uri: recordUri, cid: "cid" });
    await reposting;
    expect(dataStore.$authorFeeds.get("did:plc:me-posts")?.feed).toMatchObject([
      { post: other },
      { post, reason: { by: me, uri: recordUri } },
      { post },
    ]);
    // Takes read() and not post, as the removal needs the URI that the confirmed repost has put
    // into the viewer.
    const removing = operations.deleteRepost(read());
    answers.release(1, {});
    await removing;
    expect(dataStore.$authorFeeds.get("did:plc:me-posts")?.feed).toEqual(feed);
  });
});

it("hides a post until the preferences do, or shows it again when they can't", async () => {
  const { operations, read, countPatches, server, derived, api } = setUp();
  const hiding = operations.hidePost(post);
  expect(read().viewer?.isHidden).toBe(true);
  // Another preference turns up while the hiding is under way. Two entries at the end mean that
  // neither change has overwritten the other.
  server.preferences.push({ $type: "app.bsky.actor.defs#adultContentPref", enabled: true });
  await hiding;
  expect(server.preferences).toHaveLength(2);
  expect(derived.$preferences.get()?.isPostHidden(post.uri)).toBe(true);

  // With the preferences out of reach nothing can be saved, so the patch has to go again.
  const another = makePost("b/1");
  Object.assign(api, { getPreferences: () => Promise.reject(new Error("away")) });
  await expect(operations.hidePost(another)).rejects.toThrow("away");
  expect(countPatches()).toBe(0);
});

// The deletion doesn't wait for the like, so its call has index 1 and can be answered first. Until
// then the post stays visible, with the pending like counted.
it("deletes a post only when the server has, and a late like doesn't bring it back", async () => {
  const { operations, answers, read, dataStore } = setUp();
  const liking = operations.addLike(post);
  const deleting = operations.deletePost(post);
  expect(read().likeCount).toBe(3);
  answers.release(1, {});
  await deleting;
  // Confirming a like normally writes the post to the store; here it must respect that the post is
  // gone.
  answers.release(0, { uri: recordUri });
  await liking;
  expect(read()).toMatchObject({ $type: "app.bsky.feed.defs#notFoundPost", uri: post.uri });
  // Nor does a page that was read before.
  dataStore.setPosts([post]);
  expect(read()).toMatchObject({ $type: "app.bsky.feed.defs#notFoundPost" });
});

it("takes a post out of a feed that sends no feedback, and out of others when their operator can be told", async () => {
  const { operations, calls, derived } = setUp();
  const event = "app.bsky.feed.defs#requestLess";
  // No operator is named, so nothing is sent and the interaction is merely remembered for this
  // feed.
  await operations.sendShowLessInteraction("at://1", "at://feed");
  expect(calls).toEqual([]);
  await expect(
    operations.sendShowLessInteraction("at://2", "at://feed", "context", "did:web:feed#bsky_fg"),
  ).rejects.toThrow("away");
  // Compared as JSON text below, so the order of the members counts.
  const sent = { item: "at://2", event, feedContext: "context" };
  expect(calls).toEqual([`${JSON.stringify([sent])} to did:web:feed#bsky_fg`]);
  // The second post isn't in the list because its feedback failed: it must not vanish from the
  // feed when the operator wasn't told.
  expect(derived.$showLessInteractions.get("at://feed")).toEqual([{ item: "at://1", event }]);
});
