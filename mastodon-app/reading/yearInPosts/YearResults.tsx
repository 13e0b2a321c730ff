/*
 * Draws one year: its calendar, and under it the posts of a chosen month or of a search. Those
 * posts are narrowed by type, sorted, cut to a count and then drawn as rows. A query goes before a
 * month, so calendar and month links are left out while there is one. Query, type, sorting and
 * month come from the caller and change through its callbacks; how far a search is listed is kept
 * here. The `seen` map is shared with the caller, and drawing rows writes into it.
 */
import { useEffect, useMemo, useState } from "preact/hooks";
import { supportsNativeQuote } from "../../core/api/features.ts";
import { getInterfaceLanguage } from "../../core/i18n/catalogRuntime.ts";
import { t } from "../../core/i18n/t.ts";
import { formatMonth } from "../../core/kit/dates/formatMonth.ts";
import { getDateTimeFormat } from "../../core/kit/dates/getDateTimeFormat.ts";
import { niceDateTime } from "../../core/kit/dates/niceDateTime.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { useDrawnCount } from "../../core/kit/view/useDrawnCount.ts";
import { opensElsewhere } from "../../core/util/opensElsewhere.ts";
import { RowsContext, type RowsValue, type SeenRows, TimelineRow } from "../timeline/TimelineRow.tsx";
import { CalendarBar, CalendarLegend } from "./CalendarBar.tsx";
import { YearPostItem } from "./YearPostItem.tsx";
import type { YearPost } from "./yearArchive.ts";
import {
  countTypes,
  isOfType,
  type MonthSummary,
  type PostType,
  type SortKey,
  type SortOrder,
  sortPosts,
  summarizeMonths,
} from "./yearPosts.ts";

/**
 * Also what each press of the button under a search adds, and the count handed to `useDrawnCount`
 * when none was kept.
 */
const SHOWN_FIRST = 30;
/**
 * Compared with all posts of the year, not with those listed: in a year of 21 posts even a month
 * of two is lazy, in a year of 20 none is.
 */
const LAZY_FROM = 21;
/**
 * In a lazy list the ids of this many first posts go into `opening`.
 */
const DRAWN_AT_ONCE = 3;
/** How high a post is taken to be until it has been drawn */
const ROW_PX = 160;
/** Rows of a month that come with each frame */
const STEP = 200;

/**
 * The order here is the order of the buttons.
 */
const TYPES: readonly (readonly [PostType, string])[] = [
  ["all", "All"],
  ["original", "Original"],
  ["replies", "Replies"],
  ["quotes", "Quotes"],
  ["boosts", "Boosts"],
  ["media", "Media"],
];

export interface YearSorting {
  key: SortKey;
  order: SortOrder;
}

/**
 * `order` is the direction a sort starts with. `needs` ties it to a search or a month: a search
 * offers Relevance and Date, a month Date and the three counts. `SEARCH_SORTS` in useYearSearch.ts
 * has to name the same keys as are offered to a search, or a sort could be in force that has no
 * button.
 */
const SORTS: readonly { key: SortKey; label: string; order: SortOrder; needs?: "query" | "month" }[] = [
  { key: "relevance", label: "Relevance", order: "asc", needs: "query" },
  { key: "createdAt", label: "Date", order: "asc" },
  { key: "repliesCount", label: "Replies", order: "desc", needs: "month" },
  { key: "favouritesCount", label: "Likes", order: "desc", needs: "month" },
  { key: "reblogsCount", label: "Boosts", order: "desc", needs: "month" },
];

interface YearResultsProps {
  posts: readonly YearPost[];
  /** Those of the month, if one is chosen */
  inMonth: readonly YearPost[];
  year: number;
  /**
   * Counted from 0, so January is falsy; test it against undefined, never for truth.
   */
  month: number | undefined;
  query: string;
  /** Best matches first */
  found: readonly YearPost[];
  /** The index of a search isn't ready yet. */
  isSearching: boolean;
  postType: PostType;
  onTypeChange: (type: PostType) => void;
  sorting: YearSorting;
  onSortingChange: (sorting: YearSorting) => void;
  instance: string;
  root: HTMLElement | null;
  /** The heights of posts that were drawn before */
  seen: SeenRows;
  /** How many posts were listed when the reader left; they are there at once. */
  keptCount?: number;
}

/** A year's calendar, and the posts of a month or a search in it */
export function YearResults(props: YearResultsProps) {
  const { posts, inMonth, year, month, query, found, postType, onTypeChange, sorting, root } = props;
  const isMedia = postType === "media";
  // Summarizes the whole year, whatever is listed below. It hangs on `isMedia` rather than on
  // `postType`, so going from replies to boosts doesn't count the year again.
  const months = useMemo(() => summarizeMonths(posts, year, isMedia), [posts, year, isMedia]);
  const listed = query ? found : inMonth;
  const shown = useMemo(() => listed.filter((post) => isOfType(post, postType)), [listed, postType]);

  useEffect(() => {
    // A new query may match nothing of the chosen type. With 12 matches, all of them original, and
    // "boosts" chosen, the list would be empty and the Boosts button gone, so the type goes back
    // to "all". Without matches, or before the index is ready, `listed` is empty and the choice
    // stays. A month is left as it is.
    if (query && postType !== "all" && shown.length === 0 && listed.length > 0) onTypeChange("all");
  }, [query, postType, shown, listed]);
  useEffect(() => {
    if (month === undefined) return;
    const button = root?.querySelector<HTMLElement>(`.calendar-month[data-month="${month}"]`);
    // Focusing alone would jump to the button at once; `preventScroll` leaves the moving to the
    // smooth scroll after it.
    button?.focus({ preventScroll: true });
    button?.scrollIntoView({ behavior: "smooth", block: "nearest", inline: "nearest" });
  }, [month, root]);

  // With neither a query nor a month, only the calendar and its legend are there.
  const hasList = Boolean(query) || month !== undefined;
  return (
    <>
      {!query && months.length > 0 && (
        <>
          <CalendarBar year={year} month={month} monthsWithPosts={months} postType={postType} />
          {month === undefined && <CalendarLegend />}
        </>
      )}
      {hasList && (
        <>
          <TypeFilters posts={listed} postType={postType} onTypeChange={onTypeChange} />
          {shown.length > 1 && <Sorting {...props} />}
          {/* Each search and each order begins at its first posts. */}
          <PostList key={`${query} ${sorting.key}`} {...props} shown={shown} />
        </>
      )}
      {!query && month !== undefined && <MonthLinks year={year} month={month} months={months} root={root} />}
    </>
  );
}

type TypeFiltersProps = Pick<YearResultsProps, "posts" | "postType" | "onTypeChange">;

function TypeFilters({ posts, postType, onTypeChange }: TypeFiltersProps) {
  // Counts what is listed before the type filter, so the other types keep their numbers and can
  // still be chosen while one is active.
  const counts = useMemo(() => countTypes(posts), [posts]);
  return (
    <div class="year-filters">
      {TYPES.filter(([type]) => counts[type] > 0 && (type !== "quotes" || supportsNativeQuote())).map(
        ([type, label]) => (
          <button
            key={type}
            type="button"
            class={`filter-cat${type === postType ? " is-active" : ""}`}
            aria-pressed={type === postType}
            onClick={() => onTypeChange(type)}
          >
            {label} <span class="count">{counts[type]}</span>
          </button>
        ),
      )}
    </div>
  );
}

function Sorting({ query, sorting, onSortingChange }: YearResultsProps) {
  const arrow = sorting.order === "asc" ? " ↑" : " ↓";
  return (
    <fieldset class="year-sorting">
      <legend>Sort</legend>
      {SORTS.filter(({ needs }) => !needs || needs === (query ? "query" : "month")).map(
        ({ key, label, order }) => {
          const isChosen = sorting.key === key;
          // Another sort begins in its own order; choosing the same one again turns it round.
          // Likes starts with "desc", and a second click makes it "asc". Relevance has one
          // direction only, so a second click does nothing. This hangs on click because a radio
          // button that is already checked fires no change event.
          const choose = () => {
            if (!isChosen) onSortingChange({ key, order });
            else if (key !== "relevance") {
              onSortingChange({ key, order: sorting.order === "asc" ? "desc" : "asc" });
            }
          };
          return (
            <label key={key}>
              <input
                type="radio"
                name="year-sort"
                checked={isChosen}
                onClick={choose}
                // The space bar clicks only what isn't chosen yet.
                onKeyDown={({ key: pressed }) => pressed === " " && isChosen && choose()}
              />
              {label}
              {isChosen && key !== "relevance" && arrow}
            </label>
          );
        },
      )}
    </fieldset>
  );
}

type PostListProps = YearResultsProps & { shown: readonly YearPost[] };

function PostList(props: PostListProps) {
  const { posts, shown, query, month, postType, sorting, instance, root, seen, keptCount, isSearching } =
    props;
  // A kept count of 0 also falls back to 30. The key that `YearResults` sets starts this anew for
  // another query or sort key, but not for another type or direction. Of 75 matches 30 are listed,
  // then 60, then all, as the limit of 90 is past the end and the button goes.
  const [limit, setLimit] = useState(keptCount || SHOWN_FIRST);
  const sorted = useMemo(() => sortPosts(shown, sorting.key, sorting.order), [shown, sorting]);
  // An empty list means nothing yet while the index is being made, so it shows dots instead of
  // claiming there are no results.
  if (sorted.length === 0) return <p class="state">{isSearching ? "…" : t("No results")}</p>;
  return (
    <>
      <PostRows
        // Other posts, or the same the other way round: quicker made anew than moved about.
        key={`${month} ${postType} ${sorting.order}`}
        sorted={sorted}
        count={query ? Math.min(limit, sorted.length) : sorted.length}
        isLazy={posts.length >= LAZY_FROM}
        hasDays={sorting.key === "createdAt"}
        {...{ instance, root, seen, keptCount }}
      />
      {query && limit < sorted.length && (
        <button type="button" class="btn plain block" onClick={() => setLimit(limit + SHOWN_FIRST)}>
          More…
        </button>
      )}
    </>
  );
}

interface PostRowsProps extends Pick<YearResultsProps, "instance" | "root" | "seen" | "keptCount"> {
  sorted: readonly YearPost[];
  /** How many of them are listed */
  count: number;
  /** Whether posts are drawn only near the view; a month can have thousands. */
  isLazy: boolean;
  hasDays: boolean;
}

function PostRows({ sorted, count, isLazy, hasDays, instance, root, seen, keptCount }: PostRowsProps) {
  // Made once for the life of the list, so the context value stays the same object and a new
  // render of the list doesn't by itself disturb its consumers. `opening` therefore holds the
  // first posts as they were at mounting; the key in `PostList` makes a new list where the posts
  // or their direction change.
  const [rows] = useState<RowsValue>(() => ({
    root: { current: root },
    seen,
    opening: isLazy ? new Set(sorted.slice(0, DRAWN_AT_ONCE).map(({ id }) => id)) : undefined,
  }));
  const drawnCount = useDrawnCount(count, STEP, keptCount || SHOWN_FIRST);
  // Starts empty with each render, so the first row gets a heading wherever days are shown. Each
  // row is compared only with the one before it, which is why `hasDays` asks for sorting by date:
  // in any other order a day could be headed several times.
  let lastDay = "";
  return (
    <RowsContext.Provider value={rows}>
      <ul class="timeline">
        {sorted.slice(0, drawnCount).map((post) => {
          const date = new Date(post.createdAt);
          // The day in local time: posts at 23:30 and 00:30 on the reader's clock get two
          // headings.
          const day = date.toDateString();
          const isNewDay = hasDays && day !== lastDay;
          lastDay = day;
          // Only a post without an entry gets the assumed height; one measured on an earlier visit
          // keeps its own.
          if (!seen.has(post.id)) seen.set(post.id, { height: ROW_PX });
          return (
            <TimelineRow key={post.id} rowKey={post.id}>
              {isNewDay && <DayHeading date={date} />}
              <YearPostItem post={post} instance={instance} />
            </TimelineRow>
          );
        })}
      </ul>
    </RowsContext.Provider>
  );
}

const DayHeading = ({ date }: { date: Date }) => (
  <h3 class="year-day">
    {niceDateTime(date, { hideTime: true, formatOpts: { year: undefined, calendar: "gregory" } })}{" "}
    <small>{getDateTimeFormat(getInterfaceLanguage(), { weekday: "long" }).format(date)}</small>
  </h3>
);

interface MonthLinksProps {
  year: number;
  month: number;
  months: readonly MonthSummary[];
  root: HTMLElement | null;
}

/** To the months before and after that have posts */
function MonthLinks({ year, month, months, root }: MonthLinksProps) {
  // Both searches rely on `months` ascending, so that the last smaller and the first larger are
  // the nearest. With posts in months 0, 3 and 7, month 3 leads to 0 and 7; month 5, which has
  // none itself, leads to 3 and 7.
  const before = months.findLast((one) => one.month < month);
  const after = months.find((one) => one.month > month);
  // The new month is read from its top. Where `opensElsewhere` says yes, this page stays and isn't
  // scrolled.
  const goUp = (event: MouseEvent) =>
    opensElsewhere(event) || root?.scrollTo({ top: 0, behavior: "instant" });
  return (
    <nav class="year-months">
      {before ? (
        <Link class="btn plain" to={`/yip?year=${year}&month=${before.month}`} onClick={goUp}>
          <Icon icon="arrow-left" /> <span>{formatMonth(before.month, "long")}</span>
        </Link>
      ) : (
        <span />
      )}
      {after && (
        <Link class="btn plain" to={`/yip?year=${year}&month=${after.month}`} onClick={goUp}>
          <span>{formatMonth(after.month, "long")}</span> <Icon icon="arrow-right" />
        </Link>
      )}
    </nav>
  );
}
