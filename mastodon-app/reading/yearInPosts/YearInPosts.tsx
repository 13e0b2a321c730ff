import { MenuItem } from "@szhsin/react-menu";
import { useEffect, useMemo, useRef, useState } from "preact/hooks";
import { useHotkeys } from "react-hotkeys-hook";
import { clientApi } from "../../core/api/clients.ts";
import { supportsSearchFromMe } from "../../core/api/supportsSearchFromMe.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Loader } from "../../core/kit/Loader.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { useSearchParams } from "../../core/kit/links/router.tsx";
import { MoreMenu } from "../../core/kit/menus/MoreMenu.tsx";
import { isSheetOpen } from "../../core/kit/sheets/sheetStack.ts";
import { useLatestRun } from "../../core/kit/useLatestRun.ts";
import { useTitle } from "../../core/kit/useTitle.ts";
import { NavMenu } from "../../core/shell/navigation/NavMenu.tsx";
import { formatMonth } from "./formatMonth.ts";
import { YearResults, type YearSorting } from "./YearResults.tsx";
import { YearSearchField, type YearSearchFieldHandle } from "./YearSearchField.tsx";
import { YearStart } from "./YearStart.tsx";
import { generateYearPosts, readYear, type YearPost } from "./yearArchive.ts";
import { YearIndex } from "./yearIndex.ts";
import { type PostType, parseMonth, parseYear, type SortKey } from "./yearPosts.ts";
import "../timeline/Timeline.css";
import "./YearInPosts.css";
import { TryAgain } from "../../core/kit/TryAgain.tsx";

type UiState = "default" | "generating" | "error" | "loading" | "results" | "no-data";

const FOCUS_DELAY_MS = 100;
const NO_POSTS: readonly YearPost[] = [];
const BY_DATE: YearSorting = { key: "createdAt", order: "asc" };
const BY_RELEVANCE: YearSorting = { key: "relevance", order: "asc" };
const SEARCH_SORTS: readonly SortKey[] = ["relevance", "createdAt"];

/** The archive of a year, once it has been read from this device */
function useYear(year: number | undefined) {
  const [uiState, setUiState] = useState<UiState>(year ? "loading" : "default");
  const [posts, setPosts] = useState(NO_POSTS);
  const runs = useLatestRun();

  async function open() {
    setPosts(NO_POSTS);
    setUiState(year === undefined ? "default" : "loading");
    try {
      // Also without a year: whatever was under way belongs to the page before.
      const found = await runs.run(async () => ({ record: year && (await readYear(year)) }));
      if (!found || year === undefined) return;
      setPosts(found.record ? found.record.posts : NO_POSTS);
      setUiState(found.record ? "results" : "no-data");
    } catch {
      setUiState("error");
    }
  }
  useEffect(() => void open(), [year]);
  return { uiState, setUiState, posts, open, runs };
}

/** The posts that fit a search; none before the index is ready */
function useSearch(posts: readonly YearPost[], query: string): readonly YearPost[] {
  const [index, setIndex] = useState<YearIndex>();
  useEffect(() => {
    setIndex(undefined);
    if (posts.length === 0) return;
    const owner = new AbortController();
    void YearIndex.create(posts, owner.signal).then((created) => created && setIndex(created));
    return () => owner.abort();
  }, [posts]);
  return useMemo(() => (query && index?.search(query)) || NO_POSTS, [index, query]);
}

/** Everything that the user has posted in a year, to look back on */
export function YearInPosts() {
  const [search, setSearch] = useSearchParams();
  const year = parseYear(search.get("year"));
  const month = parseMonth(search.get("month"));
  const root = useRef<HTMLDivElement>(null);
  const field = useRef<YearSearchFieldHandle>(null);
  const { uiState, setUiState, posts, open, runs } = useYear(year);
  const [query, setQuery] = useState("");
  const [isSearching, setSearching] = useState(false);
  const [postType, setPostType] = useState<PostType>("all");
  const [sorting, setSorting] = useState(BY_DATE);
  const [isSlow, setSlow] = useState(false);
  const found = useSearch(posts, query);
  const { instance } = clientApi();
  const title = year
    ? `Year in Posts ${year}${query ? ` - Search: ${query}` : month === undefined ? "" : ` - ${formatMonth(month)}`}`
    : "Year in Posts";
  useTitle(title, "/yip");

  useEffect(() => {
    supportsSearchFromMe(instance).then(
      (isSupported) => setSlow(!isSupported),
      () => {},
    );
  }, []);
  // Each year has a search of its own.
  useEffect(() => closeSearch(), [year]);
  useEffect(() => {
    if (!query && !field.current?.isFocused()) setSearching(false);
  }, [query, month, postType, sorting]);

  function changeQuery(next: string) {
    setQuery(next);
    if (next && !SEARCH_SORTS.includes(sorting.key)) setSorting(BY_RELEVANCE);
    if (!next && sorting.key === "relevance") setSorting(BY_DATE);
  }

  function openSearch() {
    if (!year) return;
    if (isSearching) field.current?.focus();
    else {
      setSearching(true);
      setTimeout(() => field.current?.focus(), FOCUS_DELAY_MS);
    }
  }

  function closeSearch() {
    setSearching(false);
    changeQuery("");
  }

  useHotkeys("*", (event) => {
    const { key, code, metaKey, ctrlKey, altKey, shiftKey } = event;
    const isFree = !metaKey && !ctrlKey && !altKey && !shiftKey && !isSheetOpen();
    if (key !== "/" && !(code === "Slash" && isFree)) return;
    // A post lies over this page, and the key belongs to that.
    if (!location.hash.includes("/yip")) return;
    event.preventDefault();
    openSearch();
  });

  async function generate(wanted: number, failed: string) {
    setUiState("generating");
    const { hash } = location;
    const isMade = await runs.run(() =>
      generateYearPosts(wanted).then(
        () => true,
        () => {
          alert(failed);
          return false;
        },
      ),
    );
    if (isMade === undefined) return;
    // Whoever has gone on, or has opened a post over this page, finds it in the list of years.
    if (isMade && location.hash === hash) setSearch({ year: String(wanted) });
    else setUiState(isMade ? "default" : "error");
  }

  async function start(text: string) {
    const wanted = parseYear(text);
    if (!wanted) {
      alert("Invalid year.");
      return;
    }
    const known = await readYear(wanted).catch(() => undefined);
    if (known) setSearch({ year: text });
    else await generate(wanted, "Unable to generate year posts. Please try again.");
  }

  const inMonth = useMemo(
    () =>
      month === undefined
        ? NO_POSTS
        : posts.filter(({ createdAt }) => new Date(createdAt).getMonth() === month),
    [posts, month],
  );
  const isBusy = uiState === "loading" || uiState === "generating";
  return (
    <div ref={root} id="year-in-posts-page" class="deck-container" tabIndex={-1}>
      <div class="timeline-deck deck wide">
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the keyboard has its own way up */}
        {/* biome-ignore lint/a11y/useKeyWithClickEvents: as above */}
        <header
          class={`deck-head${isBusy ? " loading" : ""}`}
          onClick={({ target }) => {
            if (target instanceof Element && target.closest("a, button, form")) return;
            root.current?.scrollTo({ top: 0, behavior: "smooth" });
          }}
        >
          <div>
            <NavMenu />
            {year ? (
              <Link
                to={month === undefined ? "/yip" : `/yip?year=${year}`}
                class="icon-btn"
                onClick={() => changeQuery("")}
              >
                <Icon icon={month === undefined ? "month" : "grid"} size="l" alt="Year in Posts" />
              </Link>
            ) : (
              <Link to="/" class="icon-btn">
                <Icon icon="home" size="l" alt={t("Home")} />
              </Link>
            )}
          </div>
          {year ? (
            isSearching ? (
              <YearSearchField
                ref={field}
                searchQuery={query}
                onSearch={changeQuery}
                placeholder={`Search posts in ${year}…`}
                onEscape={() => !query && setSearching(false)}
              />
            ) : (
              <h1>
                {year}{" "}
                {uiState === "results" && (
                  <small>
                    {month === undefined ? "" : `${formatMonth(month)} – `}
                    {(month === undefined ? posts : inMonth).length} posts
                  </small>
                )}
              </h1>
            )
          ) : (
            <span />
          )}
          <div>
            {year && (
              <>
                <button
                  type="button"
                  class={`icon-btn${isSearching ? " active" : ""}`}
                  aria-pressed={isSearching}
                  onClick={() => (isSearching ? closeSearch() : openSearch())}
                >
                  <Icon icon="search" size="l" alt="Search" />
                </button>
                <MoreMenu>
                  <MenuItem
                    type="checkbox"
                    checked={postType === "media"}
                    onClick={() => setPostType(postType === "media" ? "all" : "media")}
                  >
                    <span>Media only</span>
                  </MenuItem>
                </MoreMenu>
              </>
            )}
          </div>
        </header>
        {!year && (
          <YearStart
            // Whatever has been generated is in the list then.
            key={String(uiState === "generating")}
            isGenerating={uiState === "generating"}
            isSlow={isSlow}
            onGenerate={(text) => void start(text)}
            onRegenerate={(wanted) =>
              void generate(wanted, "Unable to regenerate year posts. Please try again.")
            }
          />
        )}
        {year && uiState === "loading" && (
          <p class="ui-state">
            <Loader />
          </p>
        )}
        {year && uiState === "error" && (
          <div class="state" role="alert">
            <p>{t("Unable to load posts.")}</p>
            <TryAgain onRetry={() => void open()} />
          </div>
        )}
        {year && uiState === "results" && (
          <YearResults
            posts={posts}
            inMonth={inMonth}
            year={year}
            month={month}
            query={query}
            found={found}
            postType={postType}
            onTypeChange={setPostType}
            sorting={sorting}
            onSortingChange={setSorting}
            instance={instance}
            root={root.current}
          />
        )}
      </div>
    </div>
  );
}
