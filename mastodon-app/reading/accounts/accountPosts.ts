import type { mastodon } from "masto";
import { clientApi } from "../../core/api/clients.ts";
import { supportsFeature } from "../../core/api/features.ts";
import { PostPaginator } from "../../core/api/paginator.ts";
import { accountKey } from "../../core/state/accountKey.ts";
import { type StoredStatus, states } from "../../core/state/states.ts";
import { saveStatus } from "../../core/state/statuses.ts";
import { memoizeAsync } from "../../core/util/memoize.ts";
import type { FetchedPage } from "../lists/PagedList.ts";
import { Restartable } from "../lists/Restartable.ts";
import { waitForAbove } from "../lists/waitForAbove.ts";
import type { TimelineEntry } from "../timeline/grouping.ts";
import { type AccountFilters, getMonthBounds } from "./accountFilters.ts";

const PAGE_SIZE = 20;
const ACCOUNT_EXPIRY_MS = 1_800_000;
const PINNED_GROUP_SIZE = 3;

export const fetchAccount = memoizeAsync(
  (id: string, instance: string) => clientApi({ instance }).masto.v1.accounts.$select(id).fetch(),
  { expires: ACCOUNT_EXPIRY_MS },
);

/** An account's name with its server, as other servers know it. */
export const getHandle = ({ acct }: Pick<mastodon.v1.Account, "acct">, instance: string) =>
  acct.includes("@") ? acct : `${acct}@${instance}`;

interface AccountPostsRequest {
  id: string;
  instance: string;
  filters: AccountFilters;
  /** A column shows no pinned posts. */
  isColumn: boolean;
}

/** How far a month has been searched */
interface MonthPlace {
  offset: number;
  firstID?: string;
}

/** The pages of an account's posts, or those of one month, which the server searches for. */
export function createAccountPosts({ id, instance, filters, isColumn }: AccountPostsRequest) {
  const { masto } = clientApi({ instance });
  const { list } = masto.v1.accounts.$select(id).statuses;
  const { replies, boosts, media, tagged } = filters;
  const bounds = getMonthBounds(filters.month);
  const wanted = {
    excludeReplies: !replies,
    excludeReblogs: Boolean(boosts),
    onlyMedia: media ? true : undefined,
    tagged: tagged || undefined,
  };
  const pages = new Restartable(() => new PostPaginator(list.$raw, { limit: PAGE_SIZE, ...wanted }));
  let newestID: string | undefined;
  const places = new Restartable((): MonthPlace => ({ offset: 0 }));

  const keep = (post: StoredStatus) => saveStatus(post, instance, { sync: true });

  async function fetchMonth(place: MonthPlace): Promise<FetchedPage<StoredStatus>> {
    const { offset } = place;
    const { acct } = await fetchAccount(id, instance);
    // Not the whole handle: a server's people may be named after another address than its own.
    const q = `from:${acct} after:${bounds?.after} before:${bounds?.before}`;
    const { statuses } = await masto.v2.search.list({ q, type: "statuses", limit: PAGE_SIZE, offset });
    // Servers leave deleted posts out of a page, so a short one ends nothing. One that ignores the offset begins anew.
    const [first] = statuses;
    if (!first || (offset > 0 && first.id === place.firstID)) return { done: true };
    Object.assign(place, { offset: offset + PAGE_SIZE, firstID: place.firstID ?? first.id });
    for (const post of statuses) keep(post);
    return { value: statuses };
  }

  async function fetchPinned(): Promise<StoredStatus[]> {
    if (isColumn || tagged || media) return [];
    const pinned: readonly StoredStatus[] = await list({ pinned: true }).then(undefined, (error: unknown) => {
      // The others are there all the same.
      console.error(error);
      return [];
    });
    for (const post of pinned) keep(post);
    return pinned.map((post) => ({ ...post, _pinned: true }));
  }

  async function waitForAccount(posts: Promise<unknown>): Promise<void> {
    if (states.accounts[accountKey(id, instance)]) return;
    await waitForAbove(
      fetchAccount(id, instance).catch(() => {}),
      posts,
    );
  }

  async function fetchPage(isFirst: boolean): Promise<FetchedPage<TimelineEntry>> {
    const [pinned, { done, value: posts = [] }] = await pages.read(isFirst, (place) => {
      const newest = place.next();
      return Promise.all([isFirst ? fetchPinned() : [], newest, isFirst && waitForAccount(newest)]);
    });
    for (const post of posts) keep(post);
    if (isFirst) newestID = posts[0]?.id;
    // Servers that don't know the question answer it with the newest posts.
    const isIgnored =
      !supportsFeature("@mastodon/pinned-posts") &&
      pinned.every(({ id: pinnedId }) => posts.some((post) => post.id === pinnedId));
    const shown = isIgnored ? [] : pinned;
    const group: TimelineEntry[] =
      shown.length >= PINNED_GROUP_SIZE
        ? [{ type: "pinned", id: shown.map((post) => post.id), items: shown }]
        : shown;
    const value = [...group, ...posts];
    return { done: done && value.length === 0, value };
  }

  return {
    fetchItems: (isFirst: boolean): Promise<FetchedPage<TimelineEntry>> =>
      bounds ? places.read(isFirst, fetchMonth) : fetchPage(isFirst),
    async checkForUpdates() {
      const [newest] = bounds ? [] : await list({ limit: 1, sinceId: newestID, ...wanted });
      return Boolean(newest) && newest?.id !== newestID;
    },
  };
}
