import {
  buildUri,
  flattenParents,
  getPostsFromPostThread,
  getThreadgateAllowSettings,
  isBlockedByViewer,
  isBlockedPost,
  isBlockingUser,
  isEmptyPost,
  parseUri,
  replaceTopParent,
} from "../../core/dataHelpers.ts";
import { withTimeout } from "../../core/utils.ts";
import type { BlockedPost, Post, PostView, ThreadNode, ThreadViewPost } from "../../core/wire.ts";
import type { Backlink } from "../../network/constellation.ts";
import type { PostLoaderDeps } from "./deps.ts";
import { getThreadRequestId } from "./threadRequestId.ts";

const BACKLINK_TIMEOUT_MS = 2000;
/** A thread that has arrived waits no longer than this for what it lacks. */
const REPAIR_PATIENCE_MS = 10_000;
const MAX_BLOCKED_REPLIES = 100;
/** Above one blocked post can stand the next, without end, and each takes requests of its own. */
const MAX_NESTED_THREADS = 10;

export interface ThreadOptions {
  /** How many levels of replies to load. */
  depth?: number;
  /** The posts below this one whose threads are being repaired; authors can name each other's posts as parent. */
  descendants?: readonly string[];
}

function isThreadPost(node: ThreadNode): node is ThreadViewPost {
  return "post" in node;
}

function concernsUser(node: BlockedPost): boolean {
  return Boolean(isBlockingUser(node) || isBlockedByViewer(node));
}

function mayEverybodyReply(root: Post | null): boolean {
  if (!root || isEmptyPost(root)) return true;
  const settings = getThreadgateAllowSettings(root);
  return "type" in settings && settings.type === "everybody";
}

/** The first post above the given one that is not loaded, when the way there is. */
function findUnloadedAncestor(uri: string, posts: ReadonlyMap<string, PostView>): string | null {
  const visited = new Set<string>();
  let current = posts.get(uri);
  while (current && !visited.has(current.uri)) {
    visited.add(current.uri);
    const parentUri = current.record?.reply?.parent?.uri;
    if (!parentUri) return null;
    current = posts.get(parentUri);
    if (!current) return parentUri;
  }
  return null;
}

/** Links the loaded posts from the given one upwards; null when that one is not loaded. */
function _buildThreadChain(uri: string, posts: ReadonlyMap<string, PostView>): ThreadViewPost | null {
  const visited = new Set<string>();
  const chain: ThreadViewPost[] = [];
  let post = posts.get(uri);
  while (post && !visited.has(post.uri)) {
    visited.add(post.uri);
    const node: ThreadViewPost = { $type: "app.bsky.feed.defs#threadViewPost", post, replies: [] };
    const below = chain.at(-1);
    if (below) below.parent = node;
    chain.push(node);
    const parentUri = post.record?.reply?.parent?.uri;
    post = parentUri ? posts.get(parentUri) : undefined;
  }
  return chain[0] ?? null;
}

/** One post with the conversation around it. */
export function createThreadLoader(deps: PostLoaderDeps) {
  const { api, constellation, dataStore, requireLabelers, tracker, _storePosts } = deps;

  /** Gives nothing when the server refuses. */
  async function loadPostThread(
    uri: string,
    { depth = 6, descendants = [] }: ThreadOptions = {},
  ): Promise<ThreadNode | undefined> {
    const labelers = await requireLabelers();
    const [answer, hiddenReplies] = await Promise.all([
      api.getPostThread(uri, { labelers, depth }),
      // A thread can be read without them.
      api.getPostThreadOther(uri, { labelers }).catch((error: unknown) => {
        console.warn("Failed to get the replies that the network sets aside", error);
        return [];
      }),
    ]);
    await _storePosts(getPostsFromPostThread(answer));
    let thread = answer;
    if (isThreadPost(answer)) {
      try {
        const repair = () => repairThread(answer, labelers, depth, [...descendants, uri]);
        thread = await withTimeout(repair, REPAIR_PATIENCE_MS);
      } catch (error) {
        // What has arrived can be read without the rest.
        console.warn("Failed to complete the thread", error);
      }
    }
    thread = dataStore.recentThreadChanges.applyTo(uri, thread);
    dataStore.$postThreads.set(uri, thread);
    dataStore.$postThreadOthers.set(uri, hiddenReplies);
    return thread;
  }

  /** Brings back what the app view left out because of blocks between other people. */
  async function repairThread(
    answer: ThreadViewPost,
    labelers: string[],
    depth: number,
    descendants: readonly string[],
  ): Promise<ThreadViewPost> {
    const { post } = answer;
    let thread = answer;
    const [topParent] = flattenParents(thread);
    if (topParent && isBlockedPost(topParent)) {
      const rootUri = post.record?.reply?.root?.uri ?? post.uri;
      const chain = await _loadParentChain(topParent, labelers, rootUri, descendants);
      thread = replaceTopParent(thread, chain ?? undefined);
    }
    // A thread of depth 0 comes without its replies; they are not missing.
    if (depth > 0 && (post.replyCount ?? 0) !== (thread.replies?.length ?? 0)) {
      thread = { ...thread, replies: await _loadBlockedReplies(thread, labelers) };
    }
    return thread;
  }

  /**
   * What stands above a parent that the app view blocked out. A block between other people is no reason to
   * hide the thread from this reader, so the chain is rebuilt from the records that point into the thread.
   */
  async function _loadParentChain(
    blockedParent: BlockedPost,
    labelers: string[],
    rootUri: string | undefined,
    descendants: readonly string[],
  ): Promise<ThreadNode | null> {
    const { uri: parentUri } = blockedParent;
    const loadOwnThread = async () => {
      if (descendants.includes(parentUri)) return null;
      if (descendants.length > MAX_NESTED_THREADS) return blockedParent;
      const load = () => loadPostThread(parentUri, { depth: 0, descendants });
      return (await tracker.run(getThreadRequestId(parentUri), load)) ?? null;
    };
    if (!rootUri || concernsUser(blockedParent)) return loadOwnThread();

    let records: Backlink[];
    try {
      records = await _getPostsInThreadFromBacklinks(rootUri);
    } catch (error) {
      console.warn("Failed to get backlinks for the thread", error);
      return loadOwnThread();
    }

    const posts = new Map<string, PostView>();
    const handledDids = new Set<string>();
    let current: { uri: string; did: string } | null = {
      uri: blockedParent.uri,
      did: blockedParent.author?.did,
    };
    while (current?.did && !handledDids.has(current.did)) {
      const { uri, did } = current;
      handledDids.add(did);
      const uris = records
        .filter((record) => record.did === did)
        .map(({ collection, rkey }) => buildUri({ repo: did, collection, rkey }));
      if (uris.length === 0) break;
      const found = await api.getPosts(uris, { labelers });
      for (const post of found) posts.set(post.uri, post);
      await _storePosts(found);
      const nextUri = findUnloadedAncestor(uri, posts);
      current = nextUri ? { uri: nextUri, did: parseUri(nextUri).repo ?? "" } : null;
    }
    return posts.size > 0 ? _buildThreadChain(blockedParent.uri, posts) : loadOwnThread();
  }

  /** The thread's replies and those that it lacks because of blocks between other people. */
  async function _loadBlockedReplies(thread: ThreadNode, labelers: string[]): Promise<ThreadNode[]> {
    if (!isThreadPost(thread)) return [];
    const replies = thread.replies ?? [];
    const rootUri = thread.post.record?.reply?.root?.uri ?? thread.post.uri;
    // Otherwise those whom the author doesn't let reply would come back, too.
    if (!mayEverybodyReply(dataStore.$posts.get(rootUri))) return replies;
    let uris: string[];
    try {
      uris = await _getReplyUrisForPostFromBacklinks(thread.post.uri);
    } catch (error) {
      const isTimeout = error instanceof Error && error.name === "AbortError";
      console.warn(
        isTimeout ? "Timed out getting backlinks for replies" : "Failed to get backlinks for replies",
        error,
      );
      return replies;
    }
    const present = new Set(replies.filter(isThreadPost).map((reply) => reply.post.uri));
    const missing = uris.filter((uri) => !present.has(uri)).slice(0, MAX_BLOCKED_REPLIES);
    if (missing.length === 0) return replies;
    const found = await api.getPosts(missing, { labelers });
    const posts = found
      .filter((post) => !post.author.viewer?.blockedBy && post.record?.reply?.root?.uri === rootUri)
      .map((post): PostView => ({ ...post, isBlockedReply: true }));
    await _storePosts(posts);
    return [
      ...replies,
      ...posts.map(
        (post): ThreadViewPost => ({ $type: "app.bsky.feed.defs#threadViewPost", post, replies: [] }),
      ),
    ];
  }

  async function _getReplyUrisForPostFromBacklinks(uri: string): Promise<string[]> {
    const records = await constellation.getLinks({
      subject: uri,
      source: "app.bsky.feed.post:reply.parent.uri",
      timeout: BACKLINK_TIMEOUT_MS,
    });
    return records.map(({ did, collection, rkey }) => buildUri({ repo: did, collection, rkey }));
  }

  /** Every record of the thread, its root included. */
  async function _getPostsInThreadFromBacklinks(rootUri: string): Promise<Backlink[]> {
    const records = await constellation.getLinks({
      subject: rootUri,
      source: "app.bsky.feed.post:reply.root.uri",
      timeout: BACKLINK_TIMEOUT_MS,
    });
    const { repo = "", collection = "", rkey = "" } = parseUri(rootUri);
    return [...records, { did: repo, collection, rkey }];
  }

  return {
    loadPostThread,
    _loadParentChain,
    _buildThreadChain,
    _loadBlockedReplies,
    _getReplyUrisForPostFromBacklinks,
    _getPostsInThreadFromBacklinks,
  };
}
