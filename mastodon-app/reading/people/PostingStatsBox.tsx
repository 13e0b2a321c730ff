/*
 * Draws a bar of how an account's latest posts divide into kinds, with a sentence on the period
 * they cover. The counts come ready in `stats`; here they only become shares, for the tooltip as
 * rounded text and for the bar as exact widths. With a total of zero a short notice replaces both,
 * and the tooltip is left out.
 */
import { supportsNativeQuote } from "../../core/api/features.ts";
import { getInterfaceLanguage } from "../../core/i18n/catalogRuntime.ts";
import { t } from "../../core/i18n/t.ts";
import { Link } from "../../core/kit/links/Link.tsx";
import { shortenNumber } from "../../core/kit/numbers.ts";
import type { PostingStats } from "./postingStats.ts";

const YEAR_DAYS = 365;

/**
 * A missing `daysSinceLastPost` counts as 0 days. From 365 days on, the wording names no number of
 * days.
 */
function getPeriod({ total, daysSinceLastPost = 0 }: PostingStats): string {
  if (daysSinceLastPost >= YEAR_DAYS) {
    // The raw number picks the plural form, and the shortened text is what gets shown.
    return t(
      "{0, plural, one {Last 1 post in the past year(s)} other {Last {1} posts in the past year(s)}}",
      [total, shortenNumber(total)],
    );
  }
  const days = daysSinceLastPost;
  // Raw numbers choose the plural branches, shortened ones are printed. With 20 posts in 3 days,
  // {0} and {3} both choose "other", and {5} and {6} fill in "Last 20 posts in the past 3 days".
  const [totalText, daysText] = [shortenNumber(total), shortenNumber(days)];
  return t(
    "{0, plural, one {{1, plural, one {Last 1 post in the past 1 day} other {Last 1 post in the past {2} days}}} other {{3, plural, one {Last {4} posts in the past 1 day} other {Last {5} posts in the past {6} days}}}}",
    [total, days, daysText, days, totalText, totalText, daysText],
  );
}

/** Of what an account's latest posts consist. Leads to them where `to` is given. */
export function PostingStatsBox({ stats, to }: { stats: PostingStats; to?: string }) {
  const { total, originals, replies, quotes, boosts } = stats;
  const hasQuotes = supportsNativeQuote();
  const percent = new Intl.NumberFormat(getInterfaceLanguage(), {
    style: "percent",
    maximumFractionDigits: 0,
  });
  // The check on `total` avoids 0 / 0, which would print as NaN. Shares are rounded one by one, so
  // three equal parts read 33% each and add up to 99%.
  const share = (count: number) => percent.format(total ? count / total : 0);
  // Each entry holds the class name, which is also the key, then the count and the label. The bar
  // skips entries with a count of 0, while the legend lists them all.
  const parts = [
    ["originals", originals, t("Original")],
    ["replies", replies, t("Replies")],
    ...(hasQuotes ? ([["quotes", quotes, t("Quotes")]] as const) : []),
    ["boosts", boosts, t("Boosts")],
  ] as const;
  const title = hasQuotes
    ? t("{0} original posts, {1} replies, {2} quotes, {3} boosts", [
        share(originals),
        share(replies),
        share(quotes),
        share(boosts),
      ])
    : t("{0} original posts, {1} replies, {2} boosts", [share(originals), share(replies), share(boosts)]);
  const content =
    total > 0 ? (
      <>
        <span>{getPeriod(stats)}</span>
        <span class="posting-stats-bar">
          {parts.map(
            ([name, count]) =>
              count > 0 && (
                <span key={name} class={name} style={{ "--percentage": `${(count / total) * 100}%` }} />
              ),
          )}
        </span>
        <span class="posting-stats-legends">
          {parts.map(([name, , label]) => (
            <span key={name}>
              <i class={name} /> {label}
            </span>
          ))}
        </span>
      </>
    ) : (
      <span>{t("Post stats unavailable.")}</span>
    );
  return to ? (
    <Link class="posting-stats" to={to} title={total > 0 ? title : undefined}>
      {content}
    </Link>
  ) : (
    <div class="posting-stats" title={total > 0 ? title : undefined}>
      {content}
    </div>
  );
}
