import { ApiError } from "../../api.ts";
import {
  createUnavailablePost,
  getBlockedQuote,
  getJoinLinkCodesFromPosts,
  getQuotedPost,
  isBlockedPost,
} from "../../dataHelpers.ts";
import { withTimeout } from "../../utils.ts";
import type { Post, PostView } from "../../wire.ts";
import type { Requests } from "../requests.ts";

/** A whole page waits for what some of its posts embed. What comes later than this is filled in then. */
const EMBEDS_PATIENCE_MS = 10_000;

/** The data server says so in words; the status alone doesn't tell a missing record from a bad request. */
export function isRecordNotFound(error: unknown): boolean {
  return error instanceof ApiError && error.data?.error === "RecordNotFound";
}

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

/** The app view leaves blocked posts out of its answer, so only the record itself tells whether one is gone. */
export async function loadBlockedPosts(requests: Requests, uris: readonly string[]): Promise<void> {
  if (uris.length === 0) return;
  const labelers = await requests.requireLabelers();
  const posts = await requests.api.getPosts([...uris], { labelers });
  requests.dataStore.setPosts(posts);
  const found = new Set(posts.map((post) => post.uri));
  const missing = uris.filter((uri) => !found.has(uri));
  const records = await Promise.allSettled(missing.map((uri) => requests.api.getRecord(uri)));
  records.forEach((record, index) => {
    const uri = missing[index];
    if (uri && record.status === "rejected" && isRecordNotFound(record.reason)) {
      requests.dataStore.$unavailablePosts.set(uri, createUnavailablePost(uri));
    }
  });
}

export async function loadJoinLinkPreviews(requests: Requests, codes: readonly string[]): Promise<void> {
  const wanted = [...new Set(codes)].filter(Boolean);
  if (wanted.length === 0 || !requests.api.isAuthenticated) return;
  try {
    const { joinLinkPreviews } = await requests.api.getJoinLinkPreviews(wanted);
    for (const preview of joinLinkPreviews) {
      if (preview.code) requests.dataStore.$joinLinkPreviewsByCode.set(preview.code, preview);
    }
  } catch (error) {
    console.error("Failed to load join link previews", error);
  }
}

/**
 * What posts need to be drawn, besides themselves. Never fails. The preferences belong to it: they can still be
 * on their way when a page arrives, which would then look like one without posts.
 */
export async function loadPostDependencies(requests: Requests, posts: readonly Post[]): Promise<void> {
  const tasks = await Promise.allSettled([
    withTimeout(() => requests._loadBlockedPosts(getBlockedPostUris(posts)), EMBEDS_PATIENCE_MS),
    withTimeout(
      () => requests._loadJoinLinkPreviews(getJoinLinkCodesFromPosts([...posts])),
      EMBEDS_PATIENCE_MS,
    ),
    requests.requirePreferences(),
  ]);
  for (const task of tasks) {
    if (task.status === "rejected") console.error("Failed to load post dependency", task.reason);
  }
}

/** Stores posts together with the posts that they reply to. */
export async function storePostsWithParents(
  requests: Requests,
  posts: readonly Post[],
  labelers: string[],
): Promise<void> {
  if (posts.length === 0) return;
  const parentUris = new Set<string>();
  for (const post of posts) {
    const uri = "record" in post ? post.record?.reply?.parent?.uri : undefined;
    if (uri) parentUris.add(uri);
  }
  const parents = parentUris.size > 0 ? await requests.api.getPosts([...parentUris], { labelers }) : [];
  await requests._loadPostDependencies(posts);
  requests.dataStore.setPosts([...posts, ...parents]);
}

export async function loadPost(requests: Requests, uri: string): Promise<void> {
  const labelers = await requests.requireLabelers();
  await storeWithDependencies(requests, [await requests.api.getPost(uri, { labelers })]);
}

export async function loadPosts(requests: Requests, uris: string[]): Promise<void> {
  if (uris.length === 0) return;
  const labelers = await requests.requireLabelers();
  await storeWithDependencies(requests, await requests.api.getPosts(uris, { labelers }));
}

export async function storeWithDependencies(requests: Requests, posts: PostView[]): Promise<void> {
  await requests._loadPostDependencies(posts);
  requests.dataStore.setPosts(posts);
}
