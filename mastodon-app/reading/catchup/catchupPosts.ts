/*
 * Sorts, counts and arranges the posts of a catch-up, without fetching or storing anything.
 * computeCatchupStats gives each post one category and gathers the shared links; its category map
 * then goes to arrangeCatchup, which filters, folds repeated boosts together, ranks and sorts. The
 * map is keyed by the post objects themselves, so both calls need the same objects: a copied post
 * finds no category and drops out of every view but "all". The only state kept between calls is
 * the cache of densities. binByTime stands apart and takes items of any kind.
 */
import type { mastodon } from "masto";
import type { FilterDecision } from "../../core/content/filters.ts";
import { getVisibleTextLength } from "../../core/content/getVisibleTextLength.ts";
import { type Message, msg } from "../../core/i18n/t.ts";
import type { StoredStatus } from "../../core/state/states.ts";
import { getMediaPreference } from "../media/getMediaPreference.ts";

type Account = mastodon.v1.Account;

/** A home post as it is kept in a catch-up */
export type CatchupPost = StoredStatus & {
  _filtered?: FilterDecision;
  _followedTags?: readonly string[];
  /** It begins a thread among the others. */
  _thread?: boolean;
  group?: unknown;
};

export interface Catchup {
  id: string;
  posts: readonly CatchupPost[];
  count: number;
  /** Null when everything was asked for */
  startAt: number | null;
  endAt: number;
  /** The server broke off before the wanted start; `startAt` is how far it came. */
  isPartial?: boolean;
}

/**
 * `satisfies` checks the labels but keeps the literal keys, from which CatchupCategory is derived,
 * so a key added here widens that type too.
 */
export const CATCHUP_FILTER_CATEGORIES = {
  original: msg("Original"),
  replies: msg("Replies"),
  quotes: msg("Quotes"),
  boosts: msg("Boosts"),
  followedTags: msg("Followed tags"),
  groups: msg("Groups"),
  filtered: msg("Filtered"),
} satisfies Record<string, Message>;
export type CatchupCategory = keyof typeof CATCHUP_FILTER_CATEGORIES;

/**
 * Apart from `createdAt` and `density`, the keys must be names of numeric fields of a status,
 * because getValue reads them straight from the post.
 */
export const CATCHUP_SORT_KEYS = {
  createdAt: msg("Date"),
  repliesCount: msg("Replies"),
  favouritesCount: msg("Likes"),
  reblogsCount: msg("Boosts"),
  density: msg("Density"),
} satisfies Record<string, Message>;
export type CatchupSort = keyof typeof CATCHUP_SORT_KEYS;

export interface CatchupView {
  selectedFilterCategory: CatchupCategory | "all";
  /**
   * An account id. arrangeCatchup ignores it while that account has nothing in the chosen
   * category.
   */
  selectedAuthor: string | null;
  sortBy: CatchupSort;
  sortOrder: "asc" | "desc";
  groupBy: "account" | null;
  showTopLinks: boolean;
}

export const FIRST_VIEW: CatchupView = {
  selectedFilterCategory: "all",
  selectedAuthor: null,
  sortBy: "createdAt",
  sortOrder: "asc",
  groupBy: null,
  showTopLinks: false,
};

export interface TopLink {
  /**
   * The status that first brought the link, for a boost the boosted one. It stays the same when
   * others share the link.
   */
  postId: string;
  url: string;
  /** Without its picture where each post that shares it covers that */
  card: mastodon.v1.PreviewCard;
  /**
   * Counts people, not posts: somebody who shares a link twice counts once.
   */
  shared: number;
  sharers: readonly Account[];
  likes: number;
  boosts: number;
}

/** The id of what a post quotes, whatever its server calls it. */
export function getQuoteId({ quote }: StoredStatus): string {
  if (!quote) return "";
  // A quote is either the status itself, with an id of its own, or a wrapper around
  // `quotedStatus`. A wrapper with nothing inside gives an empty string, which counts as no quote.
  if ("id" in quote && typeof quote.id === "string") return quote.id;
  return ("quotedStatus" in quote && quote.quotedStatus?.id) || "";
}

/** How much there is to read and to look at. */
export function postDensity({ spoilerText, content, poll, mediaAttachments, card }: StoredStatus): number {
  const options = poll?.options?.reduce((sum, { title }) => sum + title.length, 0) ?? 0;
  // An attachment weighs as much as 8 × 140 = 1120 characters. The picture of a card counts like
  // one attachment, but only where there are none. A text of 280 visible characters with two
  // pictures comes to 2 + 16 = 18.
  const media = mediaAttachments?.length ? mediaAttachments.length * 8 : card?.image ? 8 : 0;
  return ((spoilerText?.length ?? 0) + getVisibleTextLength(content) + options) / 140 + media;
}

/**
 * The first match wins, so the order of the tests matters: a boost of a quote is a boost, and a
 * reply with a followed tag stands under followed tags.
 */
export function findCategory(post: CatchupPost, hasQuotes: boolean): CatchupCategory {
  // A blurred post keeps its ordinary category; only the other filter actions move it here.
  if (post._filtered && post._filtered.action !== "blur") return "filtered";
  if (post.group) return "groups";
  if (post.reblog) return "boosts";
  if (hasQuotes && getQuoteId(post)) return "quotes";
  if (post._followedTags?.length) return "followedTags";
  // An answer to oneself continues a thread and counts as original.
  if (post.inReplyToId && post.inReplyToAccountId !== post.account.id) return "replies";
  return "original";
}

const MAX_LINKS = 10;

/** Cut where links begin that only one person shared, once ten are listed. */
function cutLinks(links: readonly TopLink[]): readonly TopLink[] {
  // Relies on links sorted by `shared`, highest first: after the first link with one sharer come
  // only more of them. Of 14 links, 12 shared by several people leave 12 listed; if only 3 are,
  // the cut falls at 10.
  const end = links.findIndex(({ shared }, index) => index >= MAX_LINKS && shared === 1);
  return end < 0 ? links : links.slice(0, end);
}

/** How many posts there are of each kind, and the links that people share most. */
export function computeCatchupStats(posts: readonly CatchupPost[], hasQuotes: boolean) {
  const categories = new Map(posts.map((post) => [post, findCategory(post, hasQuotes)]));
  // A category without posts has no entry, rather than a zero.
  const counts: Partial<Record<CatchupCategory, number>> = {};
  const links = new Map<string, TopLink>();
  const showsAll = getMediaPreference() === "show_all";
  for (const [post, category] of categories) {
    counts[category] = (counts[category] ?? 0) + 1;
    if (category === "filtered") continue;
    const shown = post.reblog ?? post;
    const { id, favouritesCount, reblogsCount, spoilerText, sensitive } = shown;
    if (!shown.card?.url || !shown.card.image || shown.card.type !== "link") continue;
    // Filtered posts were skipped above, so `_filtered` can only mean blur here. The card is
    // copied before its picture goes, which leaves the post itself as it was.
    const isCovered = post._filtered || ((spoilerText || sensitive) && !showsAll);
    const card = isCovered ? { ...shown.card, image: null } : shown.card;
    const url = card.url.replace(/\/$/, "");
    const known = links.get(url);
    // A later post that may show the picture supplies it, even if its author is already among the
    // sharers.
    if (known && !known.card.image) known.card = card;
    if (!known) {
      const own = { shared: 1, sharers: [post.account], likes: favouritesCount, boosts: reblogsCount };
      links.set(url, { postId: id, url, card, ...own });
    } else if (!known.sharers.some((account) => account.id === post.account.id)) {
      // Likes and boosts are added only where the status differs from the one that first brought
      // the link. If A and B boost a status with 5 likes and C posts the link with 3 likes, the
      // link has 3 sharers and 8 likes.
      const isSamePost = known.postId === id;
      links.set(url, {
        ...known,
        shared: known.shared + 1,
        sharers: [...known.sharers, post.account],
        likes: known.likes + (isSamePost ? 0 : favouritesCount),
        boosts: known.boosts + (isSamePost ? 0 : reblogsCount),
      });
    }
  }
  // Setting a known key keeps its place in the map and the sort is stable, so links equal in all
  // three numbers stay in order of first appearance.
  const ranked = [...links.values()].sort(
    (a, b) => b.shared - a.shared || b.boosts - a.boosts || b.likes - a.likes,
  );
  return { counts, categories, links: cutLinks(ranked) };
}

export interface CatchupLine {
  post: CatchupPost;
  /** Others who boosted the same post */
  boosters: readonly Account[];
  /** The first of an author, where posts are grouped */
  isGroupStart: boolean;
}

export interface Author {
  account: Account;
  count: number;
}

/**
 * Held weakly, so a value goes when its status does. A status changed in place would keep its old
 * density.
 */
const densities = new WeakMap<StoredStatus, number>();

/** Reading the text of thousands of posts takes longer than a frame, so it is done once. */
function getDensity(post: StoredStatus): number {
  const density = densities.get(post) ?? postDensity(post);
  densities.set(post, density);
  return density;
}

/**
 * For a boost the numbers come from the boosted post.
 */
const getValue = (post: CatchupPost, key: Exclude<CatchupSort, "createdAt">) =>
  key === "density" ? getDensity(post.reblog ?? post) : (post.reblog ?? post)[key];
const getTime = ({ createdAt }: StoredStatus) => Date.parse(createdAt);

/** The lines to show, in their order, and who wrote them. `posts` begin with the oldest. */
export function arrangeCatchup(
  posts: readonly CatchupPost[],
  categories: ReadonlyMap<CatchupPost, CatchupCategory>,
  { selectedFilterCategory: category, selectedAuthor, sortBy, sortOrder, groupBy }: CatchupView,
): { lines: readonly CatchupLine[]; authors: readonly Author[] } {
  const chosen = category === "all" ? posts : posts.filter((post) => categories.get(post) === category);
  const authors = new Map<string, Author>();
  const boosters = new Map<string, { first: CatchupPost; others: Account[] }>();
  const listed: CatchupPost[] = [];
  for (const post of chosen) {
    const { account, reblog } = post;
    // Counted before boosts are folded, so somebody whose boost gets no line of its own is still
    // listed as an author.
    authors.set(account.id, { account, count: (authors.get(account.id)?.count ?? 0) + 1 });
    // The first boost of a post keeps the line and later ones only add their account. Boosts by A,
    // B and C become A's line with B and C as boosters. The original, if it is in the list too,
    // keeps its own line.
    const earlier = reblog && boosters.get(reblog.id);
    if (earlier) earlier.others.push(account);
    else listed.push(post);
    if (reblog && !earlier) boosters.set(reblog.id, { first: post, others: [] });
  }
  const ranked = [...authors.values()].sort((a, b) => b.count - a.count);
  const ranks = new Map(ranked.map(({ account }, rank) => [account.id, rank]));
  const getOthers = ({ reblog }: CatchupPost) => (reblog ? (boosters.get(reblog.id)?.others ?? []) : []);
  const author = selectedAuthor && authors.has(selectedAuthor) ? selectedAuthor : null;
  const shown = author
    ? listed.filter((post) => [post.account, ...getOthers(post)].some(({ id }) => id === author))
    : listed;

  const direction = sortOrder === "asc" ? 1 : -1;
  // When sorting by date, the position in the list stands for the time, so a boost stays where it
  // was boosted instead of moving to the date of the original.
  const keyed = shown.map((post, position) => ({
    post,
    rank: groupBy ? (ranks.get(post.account.id) ?? 0) : 0,
    value: sortBy === "createdAt" ? position : getValue(post, sortBy),
    time: getTime(post.reblog ?? post),
  }));
  // Only the value follows the chosen direction. Authors with the most posts come first either
  // way, and equal values go from old to new: 3, 3 and 5 descending give the 5, then the older 3.
  keyed.sort((a, b) => a.rank - b.rank || (a.value - b.value) * direction || a.time - b.time);
  // A group starts where the account differs from that of the line before. The very first line has
  // none before it and stays false.
  const lines = keyed.map(({ post }, index) => ({
    post,
    boosters: getOthers(post),
    isGroupStart: groupBy !== null && index > 0 && keyed[index - 1]?.post.account.id !== post.account.id,
  }));
  return { lines, authors: ranked };
}

/** Spreads things over a time span. What is dated ahead of now stands in the last bin. */
export function binByTime<Item>(
  items: readonly Item[],
  getTimeOf: (item: Item) => number,
  count: number,
  nowMs = Date.now(),
): Item[][] {
  const bins = Array.from({ length: count }, (): Item[] => []);
  const times = items.map(getTimeOf);
  const first = times.reduce((a, b) => Math.min(a, b), Number.POSITIVE_INFINITY);
  const last = Math.min(
    nowMs,
    times.reduce((a, b) => Math.max(a, b), 0),
  );
  for (const [index, item] of items.entries()) {
    const time = times[index] ?? 0;
    // With one item, or when all times are equal, the span is zero and everything dated up to now
    // goes into the first bin.
    const share = last > first ? (time - first) / (last - first) : 0;
    // Only the latest time reaches the last bin. With 5 bins and times 0, 50, 90 and 100, the bins
    // are 0, 2, 3 and 4.
    const bin = time > nowMs ? count - 1 : Math.floor(share * (count - 1));
    bins[Math.min(count - 1, Math.max(0, bin))]?.push(item);
  }
  return bins;
}
