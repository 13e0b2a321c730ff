/*
 * Fetches the posts of a catch-up from the home timeline and keeps the results for each account.
 * fetchCatchupPosts goes back page by page, lets choosePosts drop what is unwanted, and returns
 * what it has gathered even after a failure. storeCatchup saves a list under an id that begins
 * with the key of the current account, and reading and listing go by that prefix. What the
 * database refuses remains readable from memory. How a catch-up was viewed is kept separately in
 * session storage, which listCatchups tidies as it goes.
 */
import type { mastodon } from "masto";
import { clientApi } from "../../core/api/clients.ts";
import { supportsFeature } from "../../core/api/features.ts";
import { PostPaginator } from "../../core/api/paginator.ts";
import { readLeadMs } from "../../core/api/rateLimits.ts";
import { isFiltered } from "../../core/content/filters.ts";
import { states } from "../../core/state/states.ts";
import { statusKey } from "../../core/state/statuses.ts";
import { getCurrentAccountID, getCurrentAccountKey } from "../../core/storage/accounts.ts";
import { db } from "../../core/storage/databases.ts";
import { store } from "../../core/storage/store.ts";
import { attempt } from "../../core/util/attempt.ts";
import { isRecord } from "../../core/util/isRecord.ts";
import { randomId } from "../../core/util/randomId.ts";
import { takeUnseen } from "../../core/util/takeUnseen.ts";
import { wait } from "../../core/util/wait.ts";
import { markFollowedTags } from "../timeline/markFollowedTags.ts";
import type { Catchup, CatchupPost } from "./catchupPosts.ts";

const PAUSE_MS = 1000;
const MAX_KEPT = 3;
/** Some servers keep the whole home timeline. */
const MAX_PAGES_WITHOUT_START = 100;

type Page = { posts: CatchupPost[]; isEnd: boolean };

/**
 * What the user wants of one page. Posts that come late from their servers stand among new ones: only a page that holds
 * nothing but old ones ends the search.
 */
function choosePosts(page: readonly mastodon.v1.Status[], startAt: number | null, instance: string): Page {
  const me = getCurrentAccountID();
  const posts: CatchupPost[] = [];
  // Assumes the end until a post proves otherwise. With a start at 12:00, a page with posts from
  // 11:50 and 12:30 goes on, while one with nothing later than 11:59 ends the search. Without a
  // start it is never the end.
  let isEnd = startAt !== null;
  for (const post of page) {
    const time = Date.parse(post.createdAt);
    // Without a date it has no place in any order.
    if (Number.isNaN(time)) continue;
    if (startAt !== null && time < startAt) continue;
    // Set before the filters are asked, so a page of new but hidden posts does not end the search.
    isEnd = false;
    // The user's own posts, and boosts of them, are exempt from filters.
    const isOwn = post.account.id === me || post.reblog?.account.id === me;
    const decision = !isOwn && isFiltered((post.reblog ?? post).filtered, "home");
    if (decision && decision.action === "hide") continue;
    // Read only after markFollowedTags has been awaited for this page. The tags are copied, so the
    // stored post does not share an array with the live state.
    const followedTags = states.statusFollowedTags[statusKey(post.id, instance) ?? ""];
    posts.push({ ...post, _filtered: decision, _followedTags: [...(followedTags ?? [])] });
  }
  return { posts, isEnd };
}

/** Marks the posts that others of the list answer. */
function markThreads(posts: readonly CatchupPost[]): CatchupPost[] {
  // Only the beginning of a thread is marked: a post that is answered here but is itself a reply
  // stays unmarked.
  const answered = new Set(posts.map(({ inReplyToId }) => inReplyToId).filter(Boolean));
  return posts.map((post) =>
    answered.has(post.id) && !post.inReplyToId ? { ...post, _thread: true } : post,
  );
}

/** Reads the home timeline back to a time. `error` tells why it ended early. */
export async function fetchCatchupPosts(
  startAt: number | null,
): Promise<{ posts: readonly CatchupPost[]; error?: unknown }> {
  const { masto, instance } = clientApi();
  const withBoosts = supportsFeature("@pixelfed/home-include-reblogs") && { includeReblogs: true };
  // Taken anew from the headers of each response and subtracted from the start, so a lead of 5000
  // moves the limit five seconds back.
  let leadMs = 0;
  async function readPage(params: object) {
    const page = await masto.v1.timelines.home.list.$raw(params);
    leadMs = readLeadMs(page.headers);
    return page;
  }
  const pages = new PostPaginator<mastodon.v1.Status[], object>(readPage, { limit: 40, ...withBoosts });
  const gathered: CatchupPost[] = [];
  const seen = new Set<string>();
  let error: unknown;
  try {
    // With a start there is no limit on pages; without one it stops after 100, which at 40 posts a
    // page means about 4000 posts.
    for (let count = 1; startAt !== null || count <= MAX_PAGES_WITHOUT_START; count++) {
      const { done, value: page } = await pages.next();
      if (done || !page.length) break;
      await markFollowedTags(page, instance);
      // A null start passes through `&&` as null and so still means no limit.
      const { posts, isEnd } = choosePosts(page, startAt && startAt - leadMs, instance);
      gathered.push(...takeUnseen(posts, seen));
      if (isEnd) break;
      await wait(PAUSE_MS);
    }
  } catch (failure) {
    error = failure;
  }
  // The posts are in the order in which the pages brought them, whereas arrangeCatchup counts on
  // the oldest first.
  return { posts: markThreads(gathered), error };
}

const isCatchup = (value: unknown): value is Catchup => isRecord(value) && Array.isArray(value.posts);
/**
 * Worked out on every call, since the current account can change.
 */
const getPrefix = () => `${getCurrentAccountKey()}-`;

/** Lately fetched ones, in case the store has refused them. */
const unstored = new Map<string, Catchup>();

export async function storeCatchup(
  posts: readonly CatchupPost[],
  startAt: number | null,
  endAt: number,
  isPartial = false,
): Promise<string> {
  const id = getPrefix() + randomId().replace(/\W|_/g, "");
  const catchup = { id, posts, count: posts.length, startAt, endAt, ...(isPartial && { isPartial }) };
  // Held in memory before the write begins and let go only once it succeeds, so readCatchup finds
  // it at any moment. A failed write is not reported: the id still works, but only until the page
  // is reloaded.
  unstored.set(id, catchup);
  await db.catchup.set(id, catchup).then(
    () => unstored.delete(id),
    () => {},
  );
  return id;
}

/** Nothing for one that is gone or belongs to another account. */
export async function readCatchup(id: string): Promise<Catchup | undefined> {
  if (!id.startsWith(getPrefix())) return undefined;
  const found = unstored.get(id) ?? (await db.catchup.get(id).catch(() => undefined));
  return isCatchup(found) ? found : undefined;
}

export type CatchupSummary = Omit<Catchup, "posts">;

/** The last three of the account, newest first. Older ones are deleted. */
export async function listCatchups(): Promise<readonly CatchupSummary[]> {
  try {
    const keys = (await db.catchup.keys()).filter((key) => key.startsWith(getPrefix()));
    const found = (await db.catchup.getMany(keys)).filter(isCatchup).sort((a, b) => b.endAt - a.endAt);
    const [kept, old] = [found.slice(0, MAX_KEPT), found.slice(MAX_KEPT)];
    // Not awaited, so the list need not wait for it. If the deletion fails, the old ones turn up
    // again at the next listing and are tried once more.
    if (old.length > 0) void db.catchup.delMany(old.map(({ id }) => id)).catch(() => {});
    forgetViews(kept.map(({ id }) => id));
    return kept.map(({ posts: _, ...summary }) => summary);
  } catch {
    return [];
  }
}

export const removeCatchup = (id: string): Promise<void> => db.catchup.del(id);

const VIEW_KEY = "catchup-";

function forgetViews(kept: readonly string[]): void {
  // The keys are a snapshot, so deleting inside the loop skips none. Merely touching
  // sessionStorage can throw where the browser blocks storage.
  for (const key of attempt(() => Object.keys(sessionStorage)) ?? []) {
    if (key.startsWith(VIEW_KEY) && !kept.includes(key.slice(VIEW_KEY.length))) store.session.del(key);
  }
}

/** How a catch-up was looked at in this tab */
export const readView = (id: string) => store.session.getJSON(VIEW_KEY + id, isRecord) ?? {};

/**
 * Merges at the top level only: a nested object in `changes` replaces the stored one whole.
 */
export function storeView(id: string, changes: object): void {
  store.session.setJSON(VIEW_KEY + id, { ...readView(id), ...changes });
}
