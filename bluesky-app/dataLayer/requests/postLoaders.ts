import {
  createUnavailablePost,
  getBlockedQuote,
  getJoinLinkCodesFromPosts,
  getQuotedPost,
  isBlockedPost,
} from "../../core/dataHelpers.ts";
import { batch, withTimeout } from "../../core/utils.ts";
import type { Post, PostView } from "../../core/wire.ts";
import { isRecordNotFound } from "../../network/api.ts";
import type { LoaderDeps } from "./deps.ts";

/** A whole page waits for what some of its posts embed. What comes later than this is filled in then. */
const EMBEDS_PATIENCE_MS = 10_000;
/** Of invitations that the chat service describes at once */
const MAX_CODES = 50;

/** Blocked posts and blocked quotes, those one quote deeper included, that can be fetched by themselves. */
export function getBlockedPostUris(posts: readonly Post[]): string[] {
  const uris = new Set<string>();
  for (const post of posts) if (isBlockedPost(post)) uris.add(post.uri);
  for (const post of posts) {
    const quote = getBlockedQuote(post);
    if (quote) uris.add(quote.uri);
  }
  for (const post of posts) {
    const quote = getQuotedPost(post);
    const nested = quote && getBlockedQuote(quote);
    if (nested) uris.add(nested.uri);
  }
  return [...uris];
}

/** Single posts, and what posts need besides themselves to be drawn. */
export function createPostLoaders(deps: LoaderDeps) {
  const { api, dataStore, requireLabelers, requirePreferences } = deps;

  /** The app view leaves blocked posts out of its answer, so only the record itself tells whether one is gone. */
  async function _loadBlockedPosts(uris: readonly string[]): Promise<void> {
    if (uris.length === 0) return;
    const labelers = await requireLabelers();
    const posts = await api.getPosts([...uris], { labelers });
    dataStore.setPosts(posts);
    const found = new Set(posts.map((post) => post.uri));
    const missing = uris.filter((uri) => !found.has(uri));
    const records = await Promise.allSettled(missing.map((uri) => api.getRecord(uri)));
    records.forEach((record, index) => {
      const uri = missing[index];
      if (uri && record.status === "rejected" && isRecordNotFound(record.reason)) {
        dataStore.$unavailablePosts.set(uri, createUnavailablePost(uri));
      }
    });
  }

  /** Never fails: without a preview an invitation is a plain link. */
  async function _loadJoinLinkPreviews(codes: readonly string[]): Promise<void> {
    const wanted = [...new Set(codes)].filter(Boolean);
    if (wanted.length === 0 || !api.isAuthenticated) return;
    const load = async () => {
      for (const some of batch(wanted, MAX_CODES)) {
        const { joinLinkPreviews } = await api.getJoinLinkPreviews(some);
        for (const preview of joinLinkPreviews) {
          if (preview.code) dataStore.$joinLinkPreviewsByCode.set(preview.code, preview);
        }
      }
    };
    try {
      await withTimeout(load, EMBEDS_PATIENCE_MS);
    } catch (error) {
      console.error("Failed to load join link previews", error);
    }
  }

  /**
   * What posts need to be drawn, besides themselves. Never fails. The preferences belong to it: they can still be
   * on their way when a page arrives, which would then look like one without posts.
   */
  async function _loadPostDependencies(posts: readonly Post[]): Promise<void> {
    const tasks = await Promise.allSettled([
      withTimeout(() => _loadBlockedPosts(getBlockedPostUris(posts)), EMBEDS_PATIENCE_MS),
      _loadJoinLinkPreviews(getJoinLinkCodesFromPosts([...posts])),
      requirePreferences(),
    ]);
    for (const task of tasks) {
      if (task.status === "rejected") console.error("Failed to load post dependency", task.reason);
    }
  }

  /** Never fails: these posts only lend the names of whom the others answer. */
  async function loadParents(posts: readonly Post[], labelers: string[]): Promise<PostView[]> {
    const uris = new Set<string>();
    for (const post of posts) {
      const uri = "record" in post ? post.record?.reply?.parent?.uri : undefined;
      if (uri) uris.add(uri);
    }
    if (uris.size === 0) return [];
    try {
      return await withTimeout(() => api.getPosts([...uris], { labelers }), EMBEDS_PATIENCE_MS);
    } catch (error) {
      console.error("Failed to load the posts that were answered", error);
      return [];
    }
  }

  /** Stores posts together with the posts that they reply to. */
  async function _storePostsWithParents(posts: readonly Post[], labelers: string[]): Promise<void> {
    if (posts.length === 0) return;
    const [parents] = await Promise.all([loadParents(posts, labelers), _loadPostDependencies(posts)]);
    dataStore.setPosts([...posts, ...parents]);
  }

  async function loadPost(uri: string): Promise<void> {
    const labelers = await requireLabelers();
    await _storePosts([await api.getPost(uri, { labelers })]);
  }

  async function loadPosts(uris: string[]): Promise<void> {
    if (uris.length === 0) return;
    const labelers = await requireLabelers();
    await _storePosts(await api.getPosts(uris, { labelers }));
  }

  async function _storePosts(posts: PostView[]): Promise<void> {
    await _loadPostDependencies(posts);
    dataStore.setPosts(posts);
  }

  return {
    loadPost,
    loadPosts,
    _loadPostDependencies,
    _loadBlockedPosts,
    _loadJoinLinkPreviews,
    _storePosts,
    _storePostsWithParents,
  };
}
