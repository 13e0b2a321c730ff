/*
 * Runs the thread and draft mutations against a real data store whose network calls are stubbed,
 * and checks what each one leaves behind in the cached feeds, threads, counts and draft list. Both
 * suites have their own setUp, which builds a new store for a test and lets it choose what the
 * server answers. Some checks read the raw signals of the store and others the hydrated views made
 * from them, because a view can show fewer items than are stored.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { createEmbedFromPost } from "../../core/dataHelpers.ts";
import { Signal } from "../../core/signals.ts";
import type { DraftView, PostView, ThreadNode } from "../../core/wire.ts";
import type { DraftMedia } from "../derived/drafts.ts";
import { setUpDerived } from "../derived/fixture.ts";
import { makePost, postUri } from "../requests/fixture.ts";
import { createPostMutations } from "./posts.ts";
import { createThreadMutations } from "./threads.ts";

// A draft image that can't be saved is logged and passed over, so the "refused" path below would
// print an error in a passing run.
beforeEach(() => {
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => vi.restoreAllMocks());

describe("a new thread", () => {
  // What the stubbed creator returns as the created posts; null means that the thread was written
  // but couldn't be read back. The list of uris has one member whatever the number of posts.
  function setUp(posts: PostView[] | null) {
    const uris = ["at://1"];
    const setup = setUpDerived({
      api: { deletePost: async () => {} },
      createThread: async () => ({ uris, posts, replacedUris: [postUri("me/failed")] }),
    });
    const { dataStore, derived } = setup;
    // The reply part of a feed item is filled from the store by uri, and a post that isn't stored
    // becomes a not-found post there.
    dataStore.setPosts([makePost("a/1"), makePost("root/1"), makePost("me/earlier")]);
    for (const tab of ["posts", "replies"]) {
      // The key has to be the one that the mutation builds from the new post's uri: the repo, a
      // dash and the tab.
      dataStore.$authorFeeds.set(`did:plc:me-${tab}`, { feed: [], cursor: "next" });
    }
    const tab = (name: string) =>
      derived.$hydratedAuthorFeeds.get(`did:plc:me-${name}`)?.feed.map((item) => item.post.uri);
    return { ...setup, tab, operations: createThreadMutations(setup) };
  }
  // The created posts come from the stub, so the list here stays empty unless a test needs what a
  // post quotes.
  const publish = (replyTo: PostView | null = null) => ({ posts: [], replyTo, replyRoot: replyTo });

  it("shows its first post on the posts tab and the others, the last on top, among the replies", async () => {
    const { operations, tab, dataStore } = setUp([
      makePost("me/1"),
      makePost("me/2", { parent: "me/1" }),
      makePost("me/3", { parent: "me/2" }),
    ]);
    // An earlier try, which had got through after all.
    dataStore.setPosts([makePost("me/failed")]);
    dataStore.$authorFeeds.set("did:plc:me-posts", {
      feed: [{ post: makePost("me/failed") }],
      cursor: "next",
    });
    // Shows that the earlier try is visible at first, so its absence after publishing is due to
    // replacedUris and not to the setup.
    expect(tab("posts")).toEqual([postUri("me/failed")]);
    await operations.createThread(publish());
    expect(tab("posts")).toEqual([postUri("me/1")]);
    // Later posts are added one by one, each on top: [] becomes [me/2], then [me/3, me/2].
    const replies = dataStore.$authorFeeds.get("did:plc:me-replies");
    expect(replies?.feed.map((item) => item.post.uri)).toEqual([postUri("me/3"), postUri("me/2")]);
    // The tab shows the newest post of a conversation.
    expect(tab("replies")).toEqual([postUri("me/3")]);
  });

  it("stands in a timeline in which nobody else has written yet", async () => {
    const { operations, dataStore } = setUp([makePost("me/1")]);
    const read = () => dataStore.$feeds.get("following")?.feed.map(({ post }) => post.uri);
    // Each pair holds the timeline before and after. An empty page and one with the user's own
    // posts take the new post; a single post by somebody else leaves the page as it was.
    for (const [listed, shown] of [
      [[], ["me/1"]],
      [["me/0"], ["me/1", "me/0"]],
      [["a/1"], ["a/1"]],
    ] as const) {
      const feed = listed.map((name) => ({ post: makePost(name) }));
      dataStore.$feeds.set("following", { feed, cursor: null });
      await operations.createThread(publish());
      expect(read()).toEqual(shown.map(postUri));
    }
  });

  it("stands first among the replies to the post that it answers", async () => {
    const { operations, tab, dataStore, derived } = setUp([makePost("me/1", { parent: "a/1" })]);
    const answered = makePost("a/1");
    const earlier = { post: makePost("me/earlier") };
    // The loaded thread already has one reply, so the test can tell "first" from "only".
    dataStore.$postThreads.set(answered.uri, { post: answered, replies: [earlier] });
    dataStore.$postThreadOthers.set(answered.uri, []);
    await operations.createThread(publish(answered));
    expect(tab("replies")).toEqual([postUri("me/1")]);
    // The first post of a thread goes to one tab only, and a reply doesn't belong on the posts
    // tab.
    expect(tab("posts")).toEqual([]);
    expect(derived.$hydratedPostThreads.get(answered.uri)).toMatchObject({
      replies: [{ post: { uri: postUri("me/1"), viewer: { priorityReply: true } } }, earlier],
    });
    // An answer from before the reply, and a second try after a lost answer, change nothing.
    const late: ThreadNode = { post: answered, replies: [earlier] };
    // The late answer lists only the earlier reply. The recorded change finds no me/1 in it and
    // puts the new reply in front again.
    expect(dataStore.recentThreadChanges.applyTo(answered.uri, late)).toMatchObject({
      replies: [{ post: { uri: postUri("me/1") } }, earlier],
    });
    // The stub returns the same uri again, which the change finds in the list and keeps, so there
    // are two replies and not three.
    await operations.createThread(publish(answered));
    expect(derived.$hydratedPostThreads.get(answered.uri)).toMatchObject({ replies: { length: 2 } });
  });

  it("is counted by the post that it answers, once, until it is deleted", async () => {
    const answered = makePost("a/1", { replyCount: 5 });
    const reply = makePost("me/1", { parent: "a/1" });
    // The remaining deps go to createPostMutations below, so that the deletion works on the same
    // store as the publishing.
    const { operations, dataStore, derived, ...deps } = setUp([reply]);
    const readCount = () => (derived.$hydratedPosts.get(answered.uri) as PostView).replyCount;
    dataStore.setPosts([answered]);
    await operations.createThread(publish(answered));
    expect(readCount()).toBe(6);
    // Answers of before and after the reply.
    for (const replyCount of [5, 6]) {
      dataStore.setPosts([{ ...answered, replyCount }]);
      // An answer of 5 has to be raised to 6, while an answer of 6 already includes the reply and
      // must not become 7.
      expect(readCount()).toBe(6);
    }
    await createPostMutations({ ...deps, dataStore }).deletePost(reply);
    // The last stored answer said 6, and the deletion takes one off: 6 - 1 = 5.
    expect(readCount()).toBe(5);
  });

  it("is counted by the post that it quotes, until it is deleted", async () => {
    const quoted = makePost("a/1", { quoteCount: 2 });
    const record = { ...createEmbedFromPost(quoted), $type: "app.bsky.embed.record#viewRecord" as const };
    // The deletion is handed only this post, so its embed has to name the quoted one.
    const quote: PostView = {
      ...makePost("me/1"),
      embed: { $type: "app.bsky.embed.record#view", record },
    };
    const { operations, dataStore, ...deps } = setUp([quote]);
    const emptyPost = { postText: null, images: [], video: null, external: null, labels: null };
    const readCount = () => (dataStore.$posts.get(quoted.uri) as PostView).quoteCount;
    dataStore.setPosts([quoted]);
    // When publishing, the quoted uri is taken from quotedRecord of the post to be written, not
    // from the embed of the created one. The count goes from 2 to 3, and back to 2 with the
    // deletion.
    await operations.createThread({ ...publish(), posts: [{ ...emptyPost, quotedRecord: quoted }] });
    expect(readCount()).toBe(3);
    await createPostMutations({ ...deps, dataStore }).deletePost(quote);
    expect(readCount()).toBe(2);
  });

  it("is reported though it can't be read back", async () => {
    const { operations, tab } = setUp(null);
    // The uris tell the caller that publishing worked. Without post views there is nothing to put
    // into a feed, so the tab stays empty.
    expect(await operations.createThread(publish())).toEqual({ uris: ["at://1"], posts: null });
    expect(tab("posts")).toEqual([]);
  });
});

describe("drafts", () => {
  const draft = { posts: [{ text: "Later" }] };
  // The dates are fixed so that a view made anew in an expectation equals the stored one.
  const view = (id: string): DraftView => ({
    id,
    draft,
    createdAt: "2026-01-01T00:00:00.000Z",
    updatedAt: "2026-01-01T00:00:00.000Z",
  });
  function setUp(api: object = {}) {
    // The two kinds of known path: one with a url is on the device, one with null was looked for
    // and isn't there. "refused" and "new" have no entry at all.
    const media: DraftMedia = { saved: { url: "blob:saved" }, missing: null };
    const save = vi.fn(async (path: string) => {
      if (path === "refused") throw new Error("The disk is full");
    });
    const remove = vi.fn(async (_path: string) => {});
    const setup = setUpDerived({
      api: {
        createDraft: async () => ({ id: "new" }),
        updateDraft: async () => {},
        deleteDraft: async () => {},
        ...api,
      },
      draftMediaStore: { $media: new Signal.State(media), save, delete: remove },
    });
    setup.dataStore.$drafts.set({ drafts: [view("1"), view("2")], cursor: "next" });
    return { ...setup, save, remove, operations: createThreadMutations(setup) };
  }
  const entries = (...paths: string[]) => paths.map((path) => ({ path, source: "blob:source" }));

  it("keep their new images on the device, as many as it takes", async () => {
    const { operations, save, dataStore } = setUp();
    const media = entries("saved", "refused", "missing", "new");
    expect(await operations.createDraft({ draft, media })).toBe("new");
    // Only "saved" is skipped; null counts as not saved, so "missing" is tried again. The error
    // for "refused" ends neither the loop nor createDraft, which still returns its id.
    expect(save.mock.calls.map(([path]) => path)).toEqual(["refused", "missing", "new"]);
    expect(dataStore.$drafts.get()).toBeNull();
  });

  it("lose the images that they no longer name, and all of them when deleted", async () => {
    const { operations, remove, dataStore } = setUp();
    await operations.deleteDraft({ draftId: "1", localRefs: ["a", "b"] });
    // Deleting takes the one draft out of the loaded list and keeps the cursor, so the list
    // needn't be loaded again.
    expect(dataStore.$drafts.get()).toEqual({ drafts: [view("2")], cursor: "next" });
    await operations.updateDraft({ draftId: "2", draft, media: [], pruneLocalRefs: ["c"] });
    // The draft's id is deleted as a path too, after the named ones: a, b and 1 come from the
    // deletion, c from the update.
    expect(remove.mock.calls.flat()).toEqual(["a", "b", "1", "c"]);
    // An update drops the whole list instead of changing the entry in it.
    expect(dataStore.$drafts.get()).toBeNull();
  });

  it("keep their images when the server refuses the change", async () => {
    const { operations, remove, dataStore } = setUp({ deleteDraft: () => Promise.reject(new Error("away")) });
    await expect(operations.deleteDraft({ draftId: "1", localRefs: ["a"] })).rejects.toThrow("away");
    // The server is asked first, so its refusal ends the operation before a file or the list is
    // touched.
    expect(remove).not.toHaveBeenCalled();
    expect(dataStore.$drafts.get()?.drafts).toHaveLength(2);
  });
});
