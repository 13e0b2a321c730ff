/*
 * Sorts an account's latest posts into four kinds and measures how many days they span up to now.
 * Each post is counted under exactly one kind, so the four add up to total. The memoized form is
 * for callers that may ask again soon; readPostingStats itself asks the server each time.
 */
import { clientApi } from "../../core/api/clients.ts";
import { supportsNativeQuote } from "../../core/api/features.ts";
import { isRecord } from "../../core/util/isRecord.ts";
import { memoizeAsync } from "../../core/util/memoize.ts";

/** What an account's latest posts are. */
export interface PostingStats {
  total: number;
  originals: number;
  replies: number;
  quotes: number;
  boosts: number;
  /** Since the oldest of them; absent without posts */
  daysSinceLastPost?: number;
}

const EXAMINED = 20;
const DAY_MS = 86_400_000;
/**
 * Ten minutes.
 */
const EXPIRY_MS = 600_000;

const hasQuote = (quote: unknown): boolean =>
  isRecord(quote) && Boolean(quote.id ?? (isRecord(quote.quotedStatus) && quote.quotedStatus.id));

export async function readPostingStats(id: string, instance: string): Promise<PostingStats> {
  const posts = await clientApi({ instance })
    .masto.v1.accounts.$select(id)
    .statuses.list({ limit: EXAMINED });
  const stats: PostingStats = { total: posts.length, originals: 0, replies: 0, quotes: 0, boosts: 0 };
  for (const { reblog, inReplyToId, inReplyToAccountId, account, quote } of posts) {
    // The order decides: a boost is never looked at further, and a reply to oneself isn't a reply
    // here but goes on to count as a quote or an original.
    if (reblog) stats.boosts++;
    else if (inReplyToId && inReplyToAccountId !== account.id) stats.replies++;
    else if (supportsNativeQuote() && hasQuote(quote)) stats.quotes++;
    else stats.originals++;
  }
  // The list comes newest first, so the last one is the oldest.
  const oldest = posts.at(-1);
  // Rounded up: 36 hours give 2 days, and one hour gives 1.
  if (oldest) stats.daysSinceLastPost = Math.ceil((Date.now() - Date.parse(oldest.createdAt)) / DAY_MS);
  return stats;
}

/** The sheet is often opened again a moment later. */
export const fetchPostingStats = memoizeAsync(readPostingStats, { expires: EXPIRY_MS });
