/*
 * Draws a year as one link per month, each with a small calendar of its days, and the legend for
 * the colours of the kinds. The counts reach the stylesheet as custom properties with values from
 * 0 to 1. Where media are wanted, the day cells hold pictures in place of the heatmap; both
 * calendars put empty cells first, so that day one falls into its column.
 */
import { useState } from "preact/hooks";
import { supportsNativeQuote } from "../../core/api/features.ts";
import { safeHref } from "../../core/content/safeHref.ts";
import { t } from "../../core/i18n/t.ts";
import { formatMonth } from "../../core/kit/dates/formatMonth.ts";
import { Link } from "../../core/kit/links/Link.tsx";
import type { YearPost } from "./yearArchive.ts";
import type { DayCell, MediaCell, MonthSummary, PostType } from "./yearPosts.ts";

interface CalendarBarProps {
  year: number;
  month: number | undefined;
  monthsWithPosts: readonly MonthSummary[];
  postType: PostType;
}

const KINDS = ["original", "reply", "quote", "boost"] as const;

/** The shares of the kinds of posts, as style properties */
function getShares(prefix: string, counts: MonthSummary | DayCell): Record<string, number> {
  // With 8 posts of which 2 are boosts, the boost share is 0.25. A month or day without posts gets
  // 0 for each kind, as 0 / 0 would put NaN into the style.
  return Object.fromEntries(
    KINDS.map((kind) => [`--${prefix}${kind}-ratio`, counts.count ? counts[kind] / counts.count : 0]),
  );
}

/**
 * Positions count from the first cell of the grid, empty ones included, in rows of seven: the
 * first and last columns are the weekend. After 3 empty cells the day at index 3 stands at
 * position 6, and so is one.
 */
const isWeekend = (position: number) => position % 7 === 0 || position % 7 === 6;

function Heatmap({ summary: { heatmap, emptyCells } }: { summary: MonthSummary }) {
  return (
    <span class="calendar-heatmap" aria-hidden="true">
      {Array.from({ length: emptyCells }, (_, index) => (
        <span key={`empty ${index}`} class="empty" />
      ))}
      {heatmap.map((cell, index) => (
        <span
          key={cell.day}
          class={isWeekend(emptyCells + index) ? "weekend" : undefined}
          data-ratio={cell.ratio}
          style={{ "--ratio": cell.ratio, ...getShares("", cell) }}
        />
      ))}
    </span>
  );
}

/** Gone when no server gives it */
function Picture({ post }: { post: YearPost }) {
  const [media] = post.mediaAttachments;
  const [step, setStep] = useState(0);
  // The account's own server comes first, then the one the file came from, and at each the preview
  // before the full file. A picture that fails to load raises the step by one; at step 2 the list
  // has no more entries.
  const addresses = [media?.previewUrl || media?.url, media?.previewRemoteUrl || media?.remoteUrl];
  const address = safeHref(addresses[step]);
  return address ? (
    <img src={address} alt="" decoding="async" loading="lazy" onError={() => setStep(step + 1)} />
  ) : null;
}

function MediaGrid({ cells, emptyCells }: { cells: readonly MediaCell[]; emptyCells: number }) {
  return (
    <span class="calendar-media" aria-hidden="true">
      {Array.from({ length: emptyCells }, (_, index) => (
        <span key={`empty ${index}`} class="empty" />
      ))}
      {cells.map(({ day, post }) => (
        <span key={day} class={post ? "has-media" : "no-media"}>
          {post && <Picture post={post} />}
        </span>
      ))}
    </span>
  );
}

/** The months of a year: as a grid to choose from, as a strip once one is chosen */
export function CalendarBar({ year, month, monthsWithPosts, postType }: CalendarBarProps) {
  // Changes only how the days are drawn: the shares and the number under each month still count
  // all kinds of posts.
  const isMedia = postType === "media";
  return (
    <div class={`calendar-bar${month === undefined ? "" : " strip"}${isMedia ? " media-view" : ""}`}>
      {monthsWithPosts.map((summary) => (
        <Link
          key={summary.month}
          class={`calendar-month${summary.month === month ? " active" : ""}`}
          to={`/yip?year=${year}&month=${summary.month}`}
          data-month={summary.month}
          style={getShares("month-", summary)}
        >
          <b>{formatMonth(summary.month)}</b>
          {isMedia ? (
            <MediaGrid cells={summary.mediaGrid} emptyCells={summary.emptyCells} />
          ) : (
            <Heatmap summary={summary} />
          )}
          <small>
            <bdi>{summary.count} posts</bdi>
          </small>
        </Link>
      ))}
    </div>
  );
}

export function CalendarLegend() {
  return (
    <p class="calendar-legend">
      <span class="original">{t("Original")}</span>
      <span class="reply">{t("Replies")}</span>
      {supportsNativeQuote() && <span class="quote">{t("Quotes")}</span>}
      <span class="boost">{t("Boosts")}</span>
    </p>
  );
}
