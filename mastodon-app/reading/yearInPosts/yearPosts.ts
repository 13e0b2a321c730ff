/*
 * Sorts, counts and groups the posts of a year for display, and reads the year and month out of
 * the page's address. The kind that getKind gives a post underlies both the type counts and the
 * figures of each day and month. summarizeMonths puts posts into days by the device's local time,
 * then derives heatmap and media grid from the same day lists. Nothing here keeps state or changes
 * the posts it is given.
 */
import { supportsNativeQuote } from "../../core/api/features.ts";
import { isRecord } from "../../core/util/isRecord.ts";
import { getQuotesCount } from "../post/postFacts.ts";
import type { YearPost } from "./yearArchive.ts";

export type PostKind = "original" | "reply" | "quote" | "boost";
export type PostType = "all" | "original" | "replies" | "quotes" | "boosts" | "media";
export type SortKey = "relevance" | "createdAt" | "repliesCount" | "favouritesCount" | "reblogsCount";
export type SortOrder = "asc" | "desc";

/**
 * Every month gets 31 places, so that a date's index is its day less one; in shorter months the
 * last ones stay empty.
 */
const DAYS = 31;

/**
 * An object alone doesn't make a quote: it needs an id of its own or a quotedStatus that has one.
 */
function hasQuote({ quote }: YearPost): boolean {
  const found: unknown = quote;
  return isRecord(found) && Boolean(found.id || (isRecord(found.quotedStatus) && found.quotedStatus.id));
}

/**
 * Gives exactly one kind, and the order decides: a boost is nothing else, and a reply that quotes
 * counts as a quote. Where native quotes aren't supported, such a post falls through to reply or
 * original.
 */
export function getKind(post: YearPost): PostKind {
  if (post.reblog) return "boost";
  if (supportsNativeQuote() && hasQuote(post)) return "quote";
  return post.inReplyToId ? "reply" : "original";
}

export const isMediaPost = ({ reblog, mediaAttachments }: YearPost): boolean =>
  !reblog && mediaAttachments?.length > 0;

/**
 * Replies are told by inReplyToId alone, not by kind, so a reply that also quotes passes for both
 * "replies" and "quotes".
 */
export function isOfType(post: YearPost, type: PostType): boolean {
  if (type === "all") return true;
  if (type === "media") return isMediaPost(post);
  if (type === "replies") return Boolean(post.inReplyToId);
  return getKind(post) === { original: "original", quotes: "quote", boosts: "boost" }[type];
}

/**
 * The four kinds add up to `all`, since each post has one kind. Media is counted besides: an
 * original with a picture raises both `original` and `media`.
 */
export function countTypes(posts: readonly YearPost[]): Record<PostType, number> {
  const counts = { all: posts.length, original: 0, replies: 0, quotes: 0, boosts: 0, media: 0 };
  const names = { original: "original", reply: "replies", quote: "quotes", boost: "boosts" } as const;
  for (const post of posts) {
    counts[names[getKind(post)]]++;
    if (isMediaPost(post)) counts.media++;
  }
  return counts;
}

/**
 * Relevance is the order in which the posts came, so the same array goes back. Other keys give a
 * new array. A boost is ranked by the numbers of the post it boosts, but by its own date.
 */
export function sortPosts(posts: readonly YearPost[], key: SortKey, order: SortOrder): readonly YearPost[] {
  if (key === "relevance") return posts;
  const read = (post: YearPost) =>
    key === "createdAt" ? Date.parse(post.createdAt) : ((post.reblog ?? post)[key] ?? 0);
  const sign = order === "asc" ? 1 : -1;
  // Each value is read once: a year can have thousands of posts, and reading a date takes its time.
  const keyed = posts.map((post) => ({ post, value: read(post) }));
  // The sort is stable: posts with equal values keep their incoming order, whether ascending or
  // descending.
  return keyed.sort((a, b) => sign * (a.value - b.value)).map(({ post }) => post);
}

type KindCounts = Record<PostKind, number>;

export interface DayCell extends KindCounts {
  day: number;
  count: number;
  /** Of the month's fullest day */
  ratio: number;
}

/** A day's best-liked picture; without one the day has none */
export interface MediaCell {
  day: number;
  post?: YearPost;
}

export interface MonthSummary extends KindCounts {
  /** 0 to 11 */
  month: number;
  count: number;
  /** Before the first day, so that Sundays stand below each other */
  emptyCells: number;
  heatmap: readonly DayCell[];
  mediaGrid: readonly MediaCell[];
}

const countKinds = (posts: readonly YearPost[]): KindCounts => {
  const counts: KindCounts = { original: 0, reply: 0, quote: 0, boost: 0 };
  for (const post of posts) counts[getKind(post)]++;
  return counts;
};

/**
 * Takes the first attachment that has any address, preview before full size and the server's own
 * before the remote one. `||` also passes over empty strings.
 */
const getPicture = (post: YearPost): string | undefined =>
  post.mediaAttachments
    .map((media) => media.previewUrl || media.url || media.previewRemoteUrl || media.remoteUrl)
    .find((url) => url) ?? undefined;

function getResonance(post: YearPost): number {
  const { favouritesCount, reblogsCount, repliesCount } = post;
  return favouritesCount + reblogsCount + repliesCount + getQuotesCount(post);
}

/**
 * Only a strictly higher resonance replaces the best so far, so among equals the earliest in the
 * list stays.
 */
function chooseMedia(posts: readonly YearPost[]): YearPost | undefined {
  let best: YearPost | undefined;
  for (const post of posts) {
    // isMediaPost has to come first: getPicture reads mediaAttachments without checking that it is
    // there.
    if (!isMediaPost(post) || !getPicture(post)) continue;
    if (!best || getResonance(post) > getResonance(best)) best = post;
  }
  return best;
}

/** The months in which something was posted, each with its days */
export function summarizeMonths(
  posts: readonly YearPost[],
  year: number,
  hasMediaGrid: boolean,
): readonly MonthSummary[] {
  // From month to its 31 day lists. Only a month with a post gets an entry, which is what leaves
  // empty months out.
  const months = new Map<number, YearPost[][]>();
  // The posts are taken to be of the given year already: the loop looks at month and day only, and
  // `year` serves just to find the first weekday.
  for (const post of posts) {
    const date = new Date(post.createdAt);
    const days = months.get(date.getMonth()) ?? Array.from({ length: DAYS }, () => []);
    days[date.getDate() - 1]?.push(post);
    months.set(date.getMonth(), days);
  }
  return [...months]
    .sort(([a], [b]) => a - b)
    .map(([month, days]) => {
      // At least 1, because a month is here only through a post in it; the ratio thus never
      // divides by zero. With 4 posts on the fullest day, a day with 1 gets 0.25.
      const highest = Math.max(...days.map(({ length }) => length));
      return {
        month,
        count: days.reduce((sum, { length }) => sum + length, 0),
        emptyCells: new Date(year, month, 1).getDay(),
        ...countKinds(days.flat()),
        heatmap: days.map((posted, index) => ({
          day: index + 1,
          count: posted.length,
          ratio: posted.length / highest,
          ...countKinds(posted),
        })),
        mediaGrid: hasMediaGrid
          ? days.map((posted, index) => ({ day: index + 1, post: chooseMedia(posted) }))
          : [],
      };
    });
}

const FIRST_YEAR = 2005;

/** A year that can have posts, from the page's address */
export function parseYear(text: string | null | undefined, now = new Date()): number | undefined {
  // Anything but exactly four digits becomes 0, which the lower bound then turns away.
  const year = /^\d{4}$/.test(text ?? "") ? Number(text) : 0;
  return year >= FIRST_YEAR && year <= now.getFullYear() ? year : undefined;
}

/** 0 to 11 */
export function parseMonth(text: string | null | undefined): number | undefined {
  // One digit, or 10 or 11; "01" and "12" give undefined. January is 0, so callers must compare
  // with undefined and not test for truth.
  return /^(\d|1[01])$/.test(text ?? "") ? Number(text) : undefined;
}

/** In January people look back; not on its last day. */
export const getDefaultYear = (now = new Date()): number =>
  now.getMonth() === 0 && now.getDate() <= 30 ? now.getFullYear() - 1 : now.getFullYear();

/** "UTC+5:30" for -330 */
export function formatOffset(minutesWest: number): string {
  // For -330 this leaves 330, hence 5 hours and a rest of 30. Working without the sign keeps
  // Math.floor from rounding negative hours away from zero.
  const minutes = Math.abs(minutesWest);
  const rest = minutes % 60;
  const hours = Math.floor(minutes / 60);
  // The sign turns round, since minutes west are positive. Zero counts as "+", and full hours drop
  // the minutes: 300 gives "UTC-5".
  return `UTC${minutesWest <= 0 ? "+" : "-"}${hours}${rest ? `:${String(rest).padStart(2, "0")}` : ""}`;
}
