/*
 * Shows the search page, or a column that searches posts only. The outer component reads server,
 * query and type from the address or the column, and mounts a fresh inner one for each
 * combination. That one runs the search through a hook, draws the form, the type bar and the
 * results, and on leaving stores its state and scroll position. Coming back to the same place in
 * the history restores both without a new request.
 */
import { useEffect, useLayoutEffect, useRef, useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { supportsFeature } from "../../core/api/features.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { isTyping } from "../../core/kit/isTyping.ts";
import { Loader } from "../../core/kit/Loader.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { useParams, useSearchParams } from "../../core/kit/links/router.tsx";
import { useKeys } from "../../core/kit/useKeys.ts";
import { useTitle } from "../../core/kit/useTitle.ts";
import { NavMenu } from "../../core/shell/navigation/NavMenu.tsx";
import { SearchForm, type SearchFormHandle } from "../../core/shell/search/SearchForm.tsx";
import type { ColumnProps } from "../../core/start/screens.ts";
import { usePageVisibility } from "../../core/start/usePageVisibility.ts";
import { FailedLoad } from "../lists/FailedLoad.tsx";
import { HistoryMemory } from "../lists/HistoryMemory.ts";
import { MoreButton } from "../lists/MoreButton.tsx";
import { useHistoryKey } from "../lists/useHistoryKey.ts";
import { findNeighbour, focusItem } from "../timeline/ItemNavigation.tsx";
import { RecentSearchesList } from "./RecentSearchesList.tsx";
import { SearchGaps } from "./SearchGaps.tsx";
import { SearchResultList } from "./SearchResultList.tsx";
import { type SearchState, type SearchType, useSearchRun } from "./useSearchRun.ts";
import "../places/PlainPage.css";
import "../timeline/Timeline.css";
import "./SearchScreen.css";

const FOCUS_DELAY_MS = 150;
/**
 * Found accounts aren't among these links, so j and k pass over them.
 */
const RESULT_LINKS = ":is(.timeline, .hashtag-list, .collection-list) > li > a";

/**
 * Also the order in the type bar. Any other type in the address, such as collections, counts as
 * none and searches all kinds.
 */
const TYPES: readonly SearchType[] = ["accounts", "hashtags", "statuses"];
const isSearchType = (text: string | null): text is SearchType => TYPES.some((type) => type === text);

interface Kept {
  state: SearchState;
  scrollTop: number;
}
/**
 * Lives outside the component, since it has to outlast the screen that fills it.
 */
const memory = new HistoryMemory<Kept>();

function getTitle(q: string, type: SearchType | undefined): string {
  if (!q) return t("Search");
  if (type === "statuses") return t("Search: {q} (Posts)", { q });
  if (type === "accounts") return t("Search: {q} (Accounts)", { q });
  if (type === "hashtags") return t("Search: {q} (Hashtags)", { q });
  return t("Search: {q}", { q });
}

/** Software that leaves most people's posts out of its search */
const searchesFewPosts = () => supportsFeature("@mastodon") || supportsFeature("@gotosocial");

/** Searches a server for people, hashtags and posts. */
export function SearchScreen({ columnMode, query: given }: ColumnProps) {
  const params = useParams();
  const [search] = useSearchParams();
  // A column takes nothing from the address: neither the server, nor the query, nor the type.
  const { instance } = clientApi({ instance: columnMode ? undefined : params.instance });
  const query = given ?? (columnMode ? "" : (search.get("q") ?? ""));
  const named = search.get("type");
  const type = columnMode ? "statuses" : isSearchType(named) ? named : undefined;
  // The key is what makes the inner component's effects correct: they run on mount only, so
  // another query, type or server must mount it anew instead of changing its props.
  return (
    <Search
      key={`${instance} ${query} ${type}`}
      {...{ query, type, instance }}
      isColumn={Boolean(columnMode)}
    />
  );
}

interface SearchProps {
  query: string;
  type: SearchType | undefined;
  instance: string;
  isColumn: boolean;
}

function Search({ query, type, instance, isColumn }: SearchProps) {
  const getPlace = useHistoryKey();
  const container = useRef<HTMLDivElement>(null);
  const form = useRef<SearchFormHandle>(null);
  // Read once, so that what is stored later can't change how this visit began.
  const [kept] = useState(() => memory.get(getPlace()));
  const { run, retry, getKept, ...state } = useSearchRun({ query, type, instance }, kept?.state);
  const isLoading = state.phase === "loading";
  // Follows the scrolling in a ref, because the cleanup that stores it may run when the element is
  // no longer there.
  const scrollTop = useRef(kept?.scrollTop ?? 0);
  useTitle(getTitle(query, type), "/:instance?/search");

  useEffect(() => {
    form.current?.setValue(query);
    if (!query) {
      const timer = setTimeout(() => form.current?.focus(), FOCUS_DELAY_MS);
      return () => clearTimeout(timer);
    }
    // Kept results are shown as they were. Without a query the effect has returned above, so such
    // a page neither searches nor stores anything.
    if (!kept) void run(true);
    return () => {
      // Undefined while a first page is loading or has failed. Nothing is stored then, and a later
      // visit searches again.
      const last = getKept();
      if (last) memory.set(getPlace(), { state: last, scrollTop: scrollTop.current });
    };
  }, []);
  // Runs before the browser paints, so the page doesn't jump. It works because the kept results
  // are already in the first render and give the page its height.
  useLayoutEffect(() => {
    if (kept) container.current?.scrollTo({ top: kept.scrollTop, behavior: "instant" });
  }, []);

  // The form calls this when the same search is submitted again: the address doesn't change, so
  // nothing would be mounted anew.
  function refresh() {
    if (query) void run(true);
  }
  usePageVisibility((isVisible) => {
    // A refresh puts the first page in place of all that were loaded, so someone who has scrolled
    // down would lose their place.
    if (isVisible && container.current?.scrollTop === 0) refresh();
  });

  function move(step: 1 | -1) {
    const page = container.current;
    // The links are collected at each key press, as sections change their order and pages are
    // added.
    if (page) focusItem(findNeighbour(page, [...page.querySelectorAll<HTMLElement>(RESULT_LINKS)], step));
  }
  useKeys({
    "/": (event) => {
      // Otherwise the slash itself would be typed into the field that gets the focus.
      event.preventDefault();
      form.current?.focus();
      form.current?.select();
    },
  });

  // Empty on the user's own server, which is also how the code below tells the two cases apart.
  // There, "a&b" with accounts wanted becomes /search?q=a%26b&type=accounts.
  const home = clientApi().instance === instance ? "" : `/${instance}`;
  const toTyped = (wanted?: string) =>
    `${home}/search?q=${encodeURIComponent(query)}${wanted ? `&type=${wanted}` : ""}`;

  // Posts are the last of what was not found.
  const hasEnded = type === "statuses" ? !state.hasMore : !type && state.results.statuses.length === 0;
  // The line at the foot belongs to typed searches: a loader, then the button for more, then the
  // end. A typed search that found nothing has no such line, as its section already says so. The
  // note about missing posts waits until the posts have ended, and never comes for accounts or
  // hashtags.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the page listens for its own letters
    <div
      ref={container}
      id="search-page"
      class="deck-container"
      tabIndex={-1}
      onScroll={({ currentTarget }) => {
        scrollTop.current = currentTarget.scrollTop;
      }}
      onKeyDown={(event) => {
        const { key, metaKey, ctrlKey, altKey, shiftKey } = event;
        // The browser would empty the field, and the results would go with its text.
        if (isTyping(event) && key === "Escape") event.preventDefault();
        // Comes after the Escape case, which matters only while typing. Letters with a modifier
        // are left to the browser and its shortcuts.
        if (isTyping(event) || metaKey || ctrlKey || altKey || shiftKey) return;
        if (key === "j") move(1);
        else if (key === "k") move(-1);
      }}
    >
      <div class="timeline-deck deck">
        <header class={`deck-head search-head${isLoading ? " loading" : ""}`}>
          <div>
            <NavMenu />
          </div>
          <SearchForm ref={form} onRepeat={refresh} />
          <div>
            <button
              type="button"
              class="icon-btn"
              disabled={isLoading}
              onClick={() => form.current?.submit()}
            >
              <Icon icon="search" size="l" alt={t("Search")} />
            </button>
          </div>
        </header>
        {query && !isColumn && <TypeBar type={type} toTyped={toTyped} isLoading={isLoading} />}
        {query ? (
          <>
            <SearchResultList state={state} instance={instance} type={type} toTyped={toTyped} />
            {state.phase === "error" ? (
              <FailedLoad
                text={t("Unable to load posts.")}
                error={state.error}
                missingText={home ? "" : t("Your server can't do this.")}
                onRetry={() => void retry()}
              />
            ) : (
              type &&
              (isLoading || state.results[type].length > 0) && (
                <div class="ui-state insignificant">
                  {isLoading ? (
                    <Loader isAnswer />
                  ) : state.hasMore ? (
                    <MoreButton onWanted={() => void run(false)} root={container.current} />
                  ) : (
                    t("The end.")
                  )}
                </div>
              )
            )}
            {state.phase === "default" && hasEnded && !home && searchesFewPosts() && (
              <p class="ui-state insignificant">
                <SearchGaps />
              </p>
            )}
          </>
        ) : (
          <>
            <p class="ui-state">{t("Enter your search term or paste a URL above to get started.")}</p>
            <RecentSearchesList instance={instance} />
          </>
        )}
      </div>
    </div>
  );
}

interface TypeBarProps {
  type: SearchType | undefined;
  toTyped: (type?: string) => string;
  isLoading: boolean;
}

function TypeBar({ type, toTyped, isLoading }: TypeBarProps) {
  const names = { accounts: t("Accounts"), hashtags: t("Hashtags"), statuses: t("Posts") };
  // The chosen type moves to the front and the rest keep their order: hashtags gives hashtags,
  // accounts, statuses. The link before them calls toTyped without a type and so leads back to all
  // kinds.
  const ordered = type ? [type, ...TYPES.filter((one) => one !== type)] : TYPES;
  return (
    <nav class={`filter-bar${isLoading ? " loading" : ""}`}>
      {type && (
        <Link to={toTyped()}>
          <Icon icon="chevron-left" /> {t("All")}
        </Link>
      )}
      {ordered.map((one) => (
        <Link key={one} to={toTyped(one)} aria-current={one === type || undefined}>
          {names[one]}
        </Link>
      ))}
    </nav>
  );
}
