import { MenuItem } from "@szhsin/react-menu";
import { useEffect, useMemo, useRef, useState } from "preact/hooks";
import { useHotkeys } from "react-hotkeys-hook";
import { clientApi } from "../../core/api/clients.ts";
import { supportsSearchFromMe } from "../../core/api/supportsSearchFromMe.ts";
import { t } from "../../core/i18n/t.ts";
import { formatMonth } from "../../core/kit/dates/formatMonth.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Loader } from "../../core/kit/Loader.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { useSearchParams } from "../../core/kit/links/router.tsx";
import { MoreMenu } from "../../core/kit/menus/MoreMenu.tsx";
import { isSheetOpen } from "../../core/kit/sheets/sheetStack.ts";
import { useLatestRun } from "../../core/kit/useLatestRun.ts";
import { useTitle } from "../../core/kit/useTitle.ts";
import { NavMenu } from "../../core/shell/navigation/NavMenu.tsx";
import { HistoryMemory } from "../lists/HistoryMemory.ts";
import { useHistoryKey } from "../lists/useHistoryKey.ts";
import { noteRows, type SeenRows } from "../timeline/TimelineRow.tsx";
import { YearResults, type YearSorting } from "./YearResults.tsx";
import { YearSearchField, type YearSearchFieldHandle } from "./YearSearchField.tsx";
import { YearStart } from "./YearStart.tsx";
import { generateYearPosts, getGeneratingYear, readYear, type YearPost } from "./yearArchive.ts";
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

/** A year as somebody has left it */
interface Kept {
  query: string;
  postType: PostType;
  sorting: YearSorting;
  scrollTop: number;
  /** How many posts were listed */
  count: number;
  seen: SeenRows;
}
const memory = new HistoryMemory<Kept>();

/** A post that lies over this page has the address and the keys. */
const isOnTop = () => location.hash.includes("/yip");

/** The archive of a year, once it has been read from this device */
function useYear(year: number | undefined) {
  const [uiState, setUiState] = useState<UiState>(year ? "loading" : "default");
  const [posts, setPosts] = useState(NO_POSTS);
  const [isPartial, setPartial] = useState(false);
  const runs = useLatestRun();

  async function open() {
    setPosts(NO_POSTS);
    setUiState(year === undefined ? "default" : "loading");
    try {
      // Also without a year: whatever was under way belongs to the page before.
      const found = await runs.run(async () => ({ record: year && (await readYear(year)) }));
      if (!found || year === undefined) return;
      setPosts(found.record ? found.record.posts : NO_POSTS);
      setPartial(Boolean(found.record && found.record.isPartial));
      setUiState(found.record ? "results" : "no-data");
    } catch {
      setUiState("error");
    }
  }
  useEffect(() => void open(), [year]);
  return { uiState, setUiState, posts, isPartial, open, runs };
}

/** The posts that fit a search; nothing before the index is ready */
function useSearch(posts: readonly YearPost[], query: string): readonly YearPost[] | undefined {
  const [index, setIndex] = useState<YearIndex>();
  useEffect(() => {
    setIndex(undefined);
    if (posts.length === 0) return;
    const owner = new AbortController();
    void YearIndex.create(posts, owner.signal).then((created) => created && setIndex(created));
    return () => owner.abort();
  }, [posts]);
  return useMemo(() => (query ? index?.search(query) : NO_POSTS), [index, query]);
}

/** Everything that the user has posted in a year, to look back on */
export function YearInPosts() {
  const [search, setSearch] = useSearchParams();
  const year = parseYear(search.get("year"));
  const month = parseMonth(search.get("month"));
  const root = useRef<HTMLDivElement>(null);
  const field = useRef<YearSearchFieldHandle>(null);
  const { uiState, setUiState, posts, isPartial, open, runs } = useYear(year);
  const getPlace = useHistoryKey();
  const [kept] = useState(() => memory.get(getPlace()));
  const [seen] = useState<SeenRows>(() => kept?.seen ?? new Map());
  const [query, setQuery] = useState(kept?.query ?? "");
  const [isSearching, setSearching] = useState(Boolean(query));
  const [postType, setPostType] = useState<PostType>(kept?.postType ?? "all");
  const [sorting, setSorting] = useState(kept?.sorting ?? BY_DATE);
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
  const returning = useRef(kept);
  const openedYear = useRef(year);
  useEffect(() => {
    if (openedYear.current === year) return;
    // Each year has a search and a place of its own.
    closeSearch();
    returning.current = undefined;
    openedYear.current = year;
  }, [year]);
  useEffect(() => {
    if (!query && !field.current?.isFocused()) setSearching(false);
  }, [query, month, postType, sorting]);

  const newest = useRef({ query, postType, sorting });
  newest.current = { query, postType, sorting };
  useEffect(
    () => () => {
      const page = root.current;
      if (!page) return;
      noteRows(page, seen);
      const count = page.querySelectorAll("[data-row]").length;
      memory.set(getPlace(), { ...newest.current, scrollTop: page.scrollTop, count, seen });
    },
    [],
  );
  // The posts come from this device, those of a search once the index is ready.
  const isListed = uiState === "results" && found !== undefined;
  useEffect(() => {
    if (!isListed || !returning.current) return;
    root.current?.scrollTo({ top: returning.current.scrollTop, behavior: "instant" });
    returning.current = undefined;
  }, [isListed]);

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
    if (!isOnTop()) return;
    event.preventDefault();
    openSearch();
  });

  /** Begins a year, or without `failed` follows one that is on its way: whoever began that hears of its failure. */
  async function generate(wanted: number, failed?: string) {
    setUiState("generating");
    const isMade = await runs.run(() =>
      generateYearPosts(wanted).then(
        () => true,
        () => {
          if (failed) alert(failed);
          return false;
        },
      ),
    );
    if (isMade === undefined) return;
    // Whoever has opened a post over this page finds it in the list of years.
    if (isMade && isOnTop()) setSearch({ year: String(wanted) });
    else setUiState(isMade ? "default" : "error");
  }

  useEffect(() => {
    const running = getGeneratingYear();
    if (year === undefined && running) void generate(running);
  }, [year]);

  async function start(text: string) {
    const wanted = parseYear(text);
    if (!wanted) {
      alert("Invalid year.");
      return;
    }
    const read = await runs.run(async () => ({ known: await readYear(wanted).catch(() => undefined) }));
    if (!read) return;
    if (!read.known) await generate(wanted, "Unable to generate year posts. Please try again.");
    else if (isOnTop()) setSearch({ year: text });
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
        {year && uiState === "no-data" && (
          <div class="state">
            <p>This year isn't kept on this device.</p>
            <Link class="btn" to="/yip">
              Year in Posts
            </Link>
          </div>
        )}
        {year && uiState === "results" && isPartial && (
          <div class="state">
            <p>Not all posts of this year could be loaded. Regenerate it to get the others.</p>
            <Link class="btn" to="/yip">
              Year in Posts
            </Link>
          </div>
        )}
        {year && uiState === "results" && posts.length === 0 && (
          <p class="state">{t("Nothing to see here yet.")}</p>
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
            onSortingChange={setSorting}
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
