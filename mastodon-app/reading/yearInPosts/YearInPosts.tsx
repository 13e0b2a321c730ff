/*
 * Puts the year page together from the address, the stored year and the search. The address alone
 * decides year and month; useYear brings the posts, and useYearSearch narrows them by a query.
 * What was kept from an earlier visit seeds the search and the post type on mount, and
 * useKeptPlace looks after the scroll position. Without a year in the address the page shows the
 * form that generates one.
 */
import { useEffect, useMemo, useRef, useState } from "preact/hooks";
import { useHotkeys } from "react-hotkeys-hook";
import { clientApi } from "../../core/api/clients.ts";
import { supportsSearchFromMe } from "../../core/api/supportsSearchFromMe.ts";
import { formatMonth } from "../../core/kit/dates/formatMonth.ts";
import { useSearchParams } from "../../core/kit/links/router.tsx";
import { isSheetOpen } from "../../core/kit/sheets/sheetStack.ts";
import { useTitle } from "../../core/kit/useTitle.ts";
import { useKeptPlace, useKeptYear } from "./useKeptPlace.ts";
import { isOnTop, NO_POSTS, useYear } from "./useYear.ts";
import { useYearSearch } from "./useYearSearch.ts";
import { YearHeader } from "./YearHeader.tsx";
import { YearResults } from "./YearResults.tsx";
import { YearStart } from "./YearStart.tsx";
import { YearState } from "./YearState.tsx";
import { type PostType, parseMonth, parseYear } from "./yearPosts.ts";
import "../timeline/Timeline.css";
import "./YearInPosts.css";

/** Whether a search for the user's own posts takes the server long */
function useSlowSearch(instance: string): boolean {
  // Counts as fast until the server's abilities are known, and stays so if asking fails.
  const [isSlow, setSlow] = useState(false);
  useEffect(() => {
    supportsSearchFromMe(instance).then(
      (isSupported) => setSlow(!isSupported),
      () => {},
    );
  }, []);
  return isSlow;
}

const createTitle = (year: number | undefined, month: number | undefined, query: string) => {
  if (!year) return "Year in Posts";
  // A query takes precedence over the month, which is compared with undefined because January is
  // 0.
  const part = query ? ` - Search: ${query}` : month === undefined ? "" : ` - ${formatMonth(month)}`;
  return `Year in Posts ${year}${part}`;
};

/** Everything that the user has posted in a year, to look back on */
export function YearInPosts() {
  const [params] = useSearchParams();
  const year = parseYear(params.get("year"));
  const month = parseMonth(params.get("month"));
  const root = useRef<HTMLDivElement>(null);
  const { uiState, posts, isPartial, open, generate, start } = useYear(year);
  const kept = useKeptYear();
  const search = useYearSearch(posts, kept);
  const { query, found, sorting } = search;
  const [postType, setPostType] = useState<PostType>(kept?.postType ?? "all");
  // The posts come from this device, those of a search once the index is ready.
  const isListed = uiState === "results" && found !== undefined;
  const { seen, returning } = useKeptPlace(root, { query, postType, sorting }, { kept, isListed });
  const { instance } = clientApi();
  const isSlow = useSlowSearch(instance);
  useTitle(createTitle(year, month, query), "/yip");

  // Equals the year on mount, so the effect below leaves a search alone that was just restored. It
  // acts only when the address moves to another year while the page stays mounted.
  const openedYear = useRef(year);
  useEffect(() => {
    if (openedYear.current === year) return;
    // Each year has a search and a place of its own.
    search.close();
    // The number of rows to show at once belongs to the year that was left, and must not reach the
    // results of the new one.
    returning.current = undefined;
    openedYear.current = year;
  }, [year]);
  useEffect(() => {
    // Another query, month, type or order means that the reader has moved on to the results, so
    // the search is left, unless the field still has the focus and somebody may be typing.
    if (!search.field.current?.isFocused()) search.leave();
  }, [query, month, postType, sorting]);

  useHotkeys("*", (event) => {
    const { key, code, metaKey, ctrlKey, altKey, shiftKey } = event;
    const isFree = !metaKey && !ctrlKey && !altKey && !shiftKey && !isSheetOpen();
    // A typed slash counts whatever modifiers it took, as some keyboards need Shift for it. The
    // key in the slash position counts also when it types something else, but then only without
    // modifiers and with no sheet open.
    if (key !== "/" && !(code === "Slash" && isFree)) return;
    if (!isOnTop()) return;
    // Keeps the slash itself from being typed into the field that opens, and the browser from
    // using it for a search of its own.
    event.preventDefault();
    if (year) search.open();
  });

  // Months go by the reader's own time zone: a post from shortly before midnight UTC on 31 March
  // is in April for somebody east of it. Without a chosen month this is empty and stands for no
  // choice, not for a year without posts.
  const inMonth = useMemo(
    () =>
      month === undefined
        ? NO_POSTS
        : posts.filter(({ createdAt }) => new Date(createdAt).getMonth() === month),
    [posts, month],
  );
  const isGenerating = uiState === "generating";
  // What the header counts. It ignores the query and the post type, so the number stays the same
  // while the results are narrowed.
  const listed = month === undefined ? posts : inMonth;
  return (
    <div ref={root} id="year-in-posts-page" class="deck-container" tabIndex={-1}>
      <div class="timeline-deck deck wide">
        <YearHeader
          year={year}
          month={month}
          count={uiState === "results" ? listed.length : undefined}
          search={search}
          isMediaOnly={postType === "media"}
          toggleMedia={() => setPostType(postType === "media" ? "all" : "media")}
          isBusy={uiState === "loading" || isGenerating}
          scrollToTop={() => root.current?.scrollTo({ top: 0, behavior: "smooth" })}
        />
        {year ? (
          <YearState
            uiState={uiState}
            isPartial={isPartial}
            isEmpty={posts.length === 0}
            onRetry={() => void open()}
          />
        ) : (
          <YearStart
            // Whatever has been generated is in the list then.
            key={String(isGenerating)}
            isGenerating={isGenerating}
            isSlow={isSlow}
            onGenerate={(text) => void start(text)}
            onRegenerate={(wanted) =>
              void generate(wanted, "Unable to regenerate year posts. Please try again.")
            }
          />
        )}
        {year && uiState === "results" && (
          <YearResults
            posts={posts}
            inMonth={inMonth}
            year={year}
            month={month}
            query={query}
            found={found ?? NO_POSTS}
            isSearching={!found}
            postType={postType}
            onTypeChange={setPostType}
            sorting={sorting}
            onSortingChange={search.setSorting}
            instance={instance}
            root={root.current}
            seen={seen}
            keptCount={returning.current?.count}
          />
        )}
      </div>
    </div>
  );
}
