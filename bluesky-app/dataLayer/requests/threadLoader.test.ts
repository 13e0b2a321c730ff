/*
 * Checks how loadPostThread fills in what blocks leave out of a thread: the chain of parents above
 * a blocked one, and missing replies. setUp fakes the API and the backlink index from lists of
 * threads and posts, and the tests read the outcome through parentsOf, the replies or the store.
 * Short names such as "b/1", for an author and a record key, tie threads, posts and backlinks
 * together. Loops among parents, an index that fails and posts that don't arrive are covered too.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { BlockedPost, PostView, ThreadNode, ThreadViewPost } from "../../core/wire.ts";
import type { Backlink } from "../../network/constellation.ts";
import { makePost, makeProfile, postUri, setUpRequests } from "./fixture.ts";

/**
 * "b/1" becomes the author did:plc:b with the record key 1.
 */
const backlink = (name: string): Backlink => {
  const [author, rkey = ""] = name.split("/");
  return { did: `did:plc:${author}`, collection: "app.bsky.feed.post", rkey };
};
/**
 * The viewer tells whom the block concerns: it is empty for one between other people and has
 * blockedBy for one that concerns the reader.
 */
const blocked = (name: string, viewer: object = {}): BlockedPost => ({
  $type: "app.bsky.feed.defs#blockedPost",
  uri: postUri(name),
  blocked: true,
  author: { did: `did:plc:${name.split("/")[0]}`, viewer },
});
/**
 * The members are spread last, so a test can replace the empty replies.
 */
const node = (post: PostView, members: Partial<ThreadViewPost> = {}): ThreadViewPost => ({
  $type: "app.bsky.feed.defs#threadViewPost",
  post,
  replies: [],
  ...members,
});

/** The names of the posts above the thread's own, from the nearest upwards. */
function parentsOf(thread: ThreadNode | undefined): string[] {
  const names: string[] = [];
  let current = thread && "post" in thread ? thread.parent : undefined;
  while (current && "post" in current) {
    // This gives names because makePost uses the name as the text of the record.
    names.push(current.post.record.text);
    current = current.parent;
  }
  // A chain that ends in something other than a post gets that node's $type as its last entry,
  // which shows where a block remained.
  return current ? [...names, current.$type ?? ""] : names;
}

beforeEach(() => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
});
afterEach(() => {
  // Without this, tests after those with fake timers would run on a clock that stands still.
  vi.useRealTimers();
  vi.restoreAllMocks();
});

function setUp(
  threads: ThreadNode[],
  posts: PostView[],
  getLinks: (query: { source: string }) => Promise<Backlink[]>,
) {
  // Finds a thread by the URI of its post or of its blocked node, and gives undefined for an
  // unknown one. The copy keeps changes by the loader out of the test's own data.
  const getPostThread = vi.fn(async (uri: string, _options: { depth: number }) =>
    structuredClone(threads.find((thread) => ("post" in thread ? thread.post.uri : thread.uri) === uri)),
  );
  // URIs without a post are left out of the answer, which has the order of posts and not that of
  // the request.
  const getPosts = vi.fn(async (uris: string[]) => posts.filter((post) => uris.includes(post.uri)));
  const api = { getPostThread, getPostThreadOther: async () => [], getPosts };
  return { requests: setUpRequests({ api, getLinks }), getPostThread, getPosts };
}

it("rebuilds the chain above a block between other people", async () => {
  const posts = [
    makePost("root/1"),
    makePost("b/1", { parent: "root/1" }),
    makePost("c/1", { parent: "b/1" }),
    makePost("b/2", { parent: "c/1" }),
  ];
  const anchor = makePost("a/1", { parent: "b/2" });
  // The thread itself stops at the blocked b/2. From there the parents lead over c/1 and b/1 to
  // root/1, which the chain must reach although the index doesn't name it.
  const { requests } = setUp([node(anchor, { parent: blocked("b/2") })], posts, async () =>
    ["b/1", "b/2", "c/1", "a/1"].map(backlink),
  );
  const thread = await requests.loadPostThread(postUri("a/1"));
  expect(parentsOf(thread)).toEqual(["b/2", "c/1", "b/1", "root/1"]);
  // toBe asks for the very same object: what the loader returns is what the store holds.
  expect(requests.dataStore.$postThreads.get(postUri("a/1"))).toBe(thread);
});

it("ends where posts name each other as parent", async () => {
  const posts = [makePost("b/1", { parent: "c/1" }), makePost("c/1", { parent: "b/1" })];
  const anchor = makePost("a/1", { parent: "b/1" });
  const { requests } = setUp([node(anchor, { parent: blocked("b/1") })], posts, async () =>
    ["b/1", "c/1"].map(backlink),
  );
  // b/1 answers c/1 and c/1 answers b/1. Each is listed once, and no blocked node follows.
  expect(parentsOf(await requests.loadPostThread(postUri("a/1")))).toEqual(["b/1", "c/1"]);
});

it("loads the parent's own thread when the block concerns the reader or the index is down", async () => {
  const failure = async () => {
    throw new Error("getLinks: HTTP 503");
  };
  const parent = makePost("b/1", { replyCount: 30 });
  // The index fails in both rounds. The first block concerns the reader, the second is between
  // other people, and both must lead to a request for b/1's thread.
  for (const viewer of [{ blockedBy: true }, {}]) {
    const anchor = node(makePost("a/1", { parent: "b/1" }), { parent: blocked("b/1", viewer) });
    const { requests, getPostThread } = setUp([anchor, node(parent)], [], failure);
    expect(parentsOf(await requests.loadPostThread(postUri("a/1")))).toEqual(["b/1"]);
    // Depth 0 asks for the parent without its replies, although it counts 30 of them.
    expect(getPostThread).toHaveBeenLastCalledWith(postUri("b/1"), expect.objectContaining({ depth: 0 }));
    // The parent's load has a status of its own, which must have ended without an error.
    expect(requests.getStatus(`loadPostThread-${postUri("b/1")}`)).toEqual({ loading: false, error: null });
  }
});

it("ends when two threads name each other as blocked parent while the index is down", async () => {
  const threads = [
    node(makePost("a/1", { parent: "b/1" }), { parent: blocked("b/1") }),
    node(makePost("b/1", { parent: "a/1" }), { parent: blocked("a/1") }),
  ];
  const { requests, getPostThread } = setUp(threads, [], () => Promise.reject(new Error("down")));
  expect(parentsOf(await requests.loadPostThread(postUri("a/1")))).toEqual(["b/1"]);
  // One request each for a/1 and b/1. The block above b/1 names a/1 again, which ends the chain
  // instead of causing a third request.
  expect(getPostThread).toHaveBeenCalledTimes(2);
});

it("asks for a few threads only when above each blocked parent stands the next", async () => {
  // Each thread shows just the blocked post above it: a/0 leads to a/1, that to a/2, and so on.
  // With an empty index, each step up would take another request.
  const threads = Array.from({ length: 100 }, (_, n) =>
    node(makePost(`a/${n}`, { parent: `a/${n + 1}` }), { parent: blocked(`a/${n + 1}`) }),
  );
  const { requests, getPostThread } = setUp(threads, [], async () => []);
  const names = parentsOf(await requests.loadPostThread(postUri("a/0")));
  expect(names.slice(0, 3)).toEqual(["a/1", "a/2", "a/3"]);
  // Where the climb is given up, the blocked node stays at the top of the chain.
  expect(names.at(-1)).toBe("app.bsky.feed.defs#blockedPost");
  // This sets an upper bound and leaves the exact number of requests open.
  expect(getPostThread.mock.calls.length).toBeLessThan(20);
});

it("adds replies that blocks between other people left out", async () => {
  // More replies than the 100 that the first request for posts may name.
  const names = Array.from({ length: 150 }, (_, n) => `p${n}/1`);
  const parent = "root/1";
  const posts = names.map((name) => makePost(name, { parent }));
  const viewer = { blockedBy: true };
  // The author of p1/1 blocks the reader, so this reply must stay out although the index names it.
  posts[1] = makePost("p1/1", { parent, author: makeProfile("did:plc:p1", { viewer }) });
  const shown = node(makePost("p0/1"));
  const anchor = node(makePost(parent, { replyCount: 150 }), { replies: [shown] });
  const { requests, getPosts } = setUp([anchor], posts, async () => names.map(backlink));
  const thread = await requests.loadPostThread(postUri(parent));
  const replies = thread && "post" in thread ? (thread.replies ?? []) : [];
  expect(getPosts.mock.calls[0]?.[0]).toHaveLength(100);
  // Of the 100 posts asked for, p1/1 is dropped, which leaves 99; with p0/1, shown from the start,
  // that makes 100.
  expect(replies).toHaveLength(100);
  expect(replies[1]).toMatchObject({ post: { uri: postUri("p2/1"), isBlockedReply: true } });
  // The mark must be on the stored post too, not only on the one in the thread.
  expect(requests.dataStore.$posts.get(postUri("p2/1"))).toMatchObject({ isBlockedReply: true });
});

it.each([
  ["the author lets only some people reply", { record: { allow: [] } }, "root/1"],
  ["they name another thread's root", undefined, "b/1"],
])("leaves replies out when %s", async (_, threadgate, anchor) => {
  const { $type: _type, ...root } = makePost("root/1", { threadgate, replyCount: 1 });
  // Its own root is "root/1", whatever it answers.
  const stray = makePost("c/1", { parent: anchor });
  // Both anchors count one reply and show none, so the empty list at the end can't come from a
  // thread that looked complete.
  const { requests } = setUp([node(root), node(makePost("b/1", { replyCount: 1 }))], [stray], async () => [
    backlink("c/1"),
  ]);
  expect(await requests.loadPostThread(postUri(anchor))).toMatchObject({ replies: [] });
});

it("asks the index only when replies are missing, and does without its answer", async () => {
  const getLinks = vi.fn(() => Promise.reject(new Error("down")));
  // One reply is counted and one shown, so nothing is missing. The next thread counts two and
  // shows one.
  const complete = node(makePost("a/1", { replyCount: 1 }), { replies: [node(makePost("b/1"))] });
  const lacking = node(makePost("a/2", { replyCount: 2 }), { replies: [node(makePost("b/1"))] });
  const { requests } = setUp([complete, lacking], [], getLinks);
  await requests.loadPostThread(postUri("a/1"));
  expect(getLinks).not.toHaveBeenCalled();
  expect(await requests.loadPostThread(postUri("a/2"))).toMatchObject({
    replies: [{ post: { uri: postUri("b/1") } }],
  });
  // The failed request isn't repeated, and the reply that came with the thread stays.
  expect(getLinks).toHaveBeenCalledTimes(1);
});

// The first function rejects at once. The second stays pending for good, so only a time limit in
// the loader can end the wait.
it.each([
  ["can't be had", () => Promise.reject(new Error("away"))],
  ["doesn't come", () => new Promise<never>(() => {})],
])("shows what has arrived when the rest of the thread %s", async (_, getRest) => {
  vi.useFakeTimers();
  const lacking = node(makePost("a/1", { parent: "b/1", replyCount: 2 }), {
    parent: blocked("b/1"),
    replies: [node(makePost("c/1"))],
  });
  // The index names both the blocked parent and a missing reply, so both depend on the posts that
  // getPosts withholds.
  const { requests, getPosts } = setUp([lacking], [], async () => ["b/1", "d/1"].map(backlink));
  getPosts.mockImplementation(getRest);
  const loading = requests.loadPostThread(postUri("a/1"));
  // The fake clock has to pass the loader's time limit; otherwise awaiting the load below would
  // never end in the pending case.
  await vi.advanceTimersByTimeAsync(20_000);
  await loading;
  const thread = requests.dataStore.$postThreads.get(postUri("a/1"));
  expect(parentsOf(thread ?? undefined)).toEqual(["app.bsky.feed.defs#blockedPost"]);
  expect(thread).toMatchObject({ replies: [{ post: { uri: postUri("c/1") } }] });
});
