/*
 * Rearranges a page of posts into entries and completes lone replies later. groupContext can take
 * what groupBoosts returns: it passes groups and lone boosts through and joins replies with their
 * parents on the page. For some replies whose parent isn't there it plans fetchParents, which
 * writes to the shared states.statusReply after the entries have been returned.
 */
import { clientApi } from "../../core/api/clients.ts";
import { supportsFeature } from "../../core/api/features.ts";
import { type StoredStatus, states } from "../../core/state/states.ts";
import { saveStatus, statusKey } from "../../core/state/statuses.ts";
import { memoizeAsync } from "../../core/util/memoize.ts";
import { wait } from "../../core/util/wait.ts";

export interface PostGroup {
  /**
   * Stands in the order of items. The entry key is made from it, so both must change together.
   */
  id: readonly string[];
  items: readonly StoredStatus[];
  type: "boosts" | "thread" | "conversation" | "pinned";
}

export type TimelineEntry = StoredStatus | PostGroup;

export const isGroup = (entry: TimelineEntry): entry is PostGroup => "items" in entry;

export const listPosts = (entries: readonly TimelineEntry[]): StoredStatus[] =>
  entries.flatMap((entry) => (isGroup(entry) ? [...entry.items] : [entry]));

/** One text for an entry, however many posts it holds. */
export const getEntryKey = ({ id }: TimelineEntry) => (Array.isArray(id) ? id.join(" ") : String(id));

/** Leaves out posts, also out of groups. Gives the same list when there are none. */
export function leaveOutPosts(
  entries: readonly TimelineEntry[],
  isUnwanted: (post: StoredStatus) => boolean,
): readonly TimelineEntry[] {
  if (!entries.some((entry) => (isGroup(entry) ? entry.items : [entry]).some(isUnwanted))) return entries;
  return entries.flatMap((entry): TimelineEntry[] => {
    if (!isGroup(entry)) return isUnwanted(entry) ? [] : [entry];
    const items = entry.items.filter((post) => !isUnwanted(post));
    if (items.length === entry.items.length) return [entry];
    // The IDs are rebuilt with the items, which gives the entry a new key; a group left empty
    // disappears.
    return items.length > 0 ? [{ ...entry, id: items.map(({ id }) => id), items }] : [];
  });
}

const MIN_PAGE = 10;
const LONG_RUN = 3;

const createGroup = (items: readonly StoredStatus[], type: PostGroup["type"]): PostGroup => ({
  id: items.map(({ id }) => id),
  items,
  type,
});

/** Puts the boosts of a page into one entry when there are so many that they would bury the rest. */
export function groupBoosts(page: readonly StoredStatus[]): readonly TimelineEntry[] {
  const isBoost = ({ reblog, account }: StoredStatus) => Boolean(reblog && !account.group);
  const boosts = page.filter(isBoost);
  const others = page.filter((post) => !isBoost(post));
  // Once a run reaches three it is no longer reset, so one long run anywhere in the page is
  // enough.
  let run = 0;
  for (const post of page) {
    if (isBoost(post)) run++;
    else if (run < LONG_RUN) run = 0;
  }
  const share = boosts.length / page.length;
  // An empty page returns here too, so its share of 0 / 0 has no effect.
  if (page.length <= MIN_PAGE || (share <= 1 / 4 && run < LONG_RUN)) return page;
  // With 6 boosts among 14 posts, the group goes after 4 of the 8 others; above three quarters it
  // goes last.
  const place = share > 3 / 4 ? others.length : Math.floor(others.length / 2);
  return [...others.slice(0, place), createGroup(boosts, "boosts"), ...others.slice(place)];
}

/** Posts of the page that answer each other, in lists. */
function findClusters(posts: readonly StoredStatus[]): StoredStatus[][] {
  const byID = new Map(posts.map((post) => [post.id, post]));
  const clusters = new Map<string, Set<StoredStatus>>();
  for (const post of posts) {
    const parent = post.inReplyToId ? byID.get(post.inReplyToId) : undefined;
    if (!parent) continue;
    // Joins what both sides have gathered so far. If 8 answers 7 and 7 answers 5, post 8 gives {7,
    // 8}, and post 7 then gives {5, 7, 8}.
    const members = new Set([...(clusters.get(parent.id) ?? [parent]), ...(clusters.get(post.id) ?? [post])]);
    // Each member has to point to the new set, or the smaller one would come out as a second
    // cluster.
    for (const { id } of members) clusters.set(id, members);
  }
  return [...new Set(clusters.values())].map((members) =>
    [...members].sort((a, b) => Date.parse(a.createdAt) - Date.parse(b.createdAt)),
  );
}

/** Replies and what they answer become one entry; parents that are missing are looked up a moment later. */
export function groupContext(page: readonly TimelineEntry[], instance: string): TimelineEntry[] {
  const posts = page.filter((entry): entry is StoredStatus => !isGroup(entry) && !entry.reblog);
  const clusterOf = new Map(
    findClusters(posts).flatMap((cluster) => cluster.map((post) => [post.id, cluster] as const)),
  );
  // The posts of a cluster share one array, so it is placed where the first of them stands in the
  // page and skipped at the rest.
  const done = new Set<StoredStatus[]>();
  const missing: { key: string; parentID: string }[] = [];
  const entries = page.flatMap((entry): TimelineEntry[] => {
    if (isGroup(entry) || entry.reblog) return [entry];
    const cluster = clusterOf.get(entry.id);
    if (cluster) {
      if (done.has(cluster)) return [];
      done.add(cluster);
      const isThread = cluster.every(({ account }) => account.id === cluster[0]?.account.id);
      return [createGroup(cluster, isThread ? "thread" : "conversation")];
    }
    const { id, inReplyToId, inReplyToAccountId, account } = entry;
    const key = statusKey(id, instance);
    // Only a reply to another account, with no parent linked yet, needs a lookup.
    if (key && inReplyToId && inReplyToAccountId !== account.id && !states.statusReply[key]) {
      missing.push({ key, parentID: inReplyToId });
    }
    return [entry];
  });
  if (missing.length > 0) setTimeout(() => void fetchParents(missing, instance), 10);
  return entries;
}

const fetchStatusMemo = memoizeAsync((id: string, instance: string) =>
  clientApi({ instance }).masto.v1.statuses.$select(id).fetch(),
);

async function fetchParents(
  missing: readonly { key: string; parentID: string }[],
  instance: string,
): Promise<void> {
  // Saves the parent before linking it; one parent may serve several replies.
  const link = (parent: StoredStatus) => {
    saveStatus(parent, instance, { skipThreading: true });
    for (const { key, parentID } of missing) {
      if (parentID === parent.id) states.statusReply[key] = { id: parent.id, instance };
    }
  };
  if (supportsFeature("@mastodon/fetch-multiple-statuses")) {
    const ids = [...new Set(missing.map(({ parentID }) => parentID))];
    // A failed request counts as an empty answer and leads to the single requests below; one
    // parent found is enough to stop here.
    const parents = await clientApi({ instance })
      .masto.v1.statuses.fetch({ id: ids })
      .then(undefined, () => []);
    for (const parent of parents) link(parent);
    if (parents.length > 0) return;
  }
  // Goes one by one, with a second's pause after each parent found; a failed lookup is passed over
  // without a pause.
  for (const { parentID } of missing) {
    const parent = await fetchStatusMemo(parentID, instance).catch(() => undefined);
    if (!parent) continue;
    link(parent);
    await wait(1000);
  }
}
