/*
 * Shows a search bar with either the results of a search or four tabs for looking around. `input`
 * is the text in the bar and `query` the search that was last submitted, so typing alone doesn't
 * change the results. The bar reports a search to `handleSearch`, which switches between results
 * and tabs. A helper that draws nothing moves the focus to the bar and takes in text typed
 * elsewhere while the page is in view.
 */
import type { NostrEvent } from "nostr-tools/core";
import {
  type Ref,
  type RefObject,
  useContext,
  useEffect,
  useImperativeHandle,
  useMemo,
  useRef,
  useState,
} from "react";
import { NoteList } from "../../feeds/list/NoteList.tsx";
import { AdditionalKind } from "../../services/constants/kinds.ts";
import { getDTagValue } from "../../services/events/tags.ts";
import { getDefaultRelayUrls } from "../../services/relays/relayUrls.ts";
import { localStorageService } from "../../services/singletons.ts";
import { isLocalNetworkUrl } from "../../services/util/url.ts";
import { isOnionUrl, isWebsocketUrl } from "../../services/util/urlTests.ts";
import { AccountButtonContext } from "../../ui/navigation/AccountButtonContext.ts";
import { type PageHandle, usePrimaryPage } from "../../ui/navigation/PrimaryPageContext.ts";
import { PrimaryPageLayout } from "../../ui/navigation/PrimaryPageLayout.tsx";
import { provideSearchField } from "../../ui/navigation/searchRequests.ts";
import { Tabs } from "../../ui/navigation/Tabs.tsx";
import { FollowingFavoriteRelays } from "../relay/FollowingFavoriteRelays.tsx";
import { RelayCollections } from "../relay/RelayCollections.tsx";
import { RecentSearches } from "./RecentSearches.tsx";
import { SearchBar, type SearchBarHandle } from "./SearchBar.tsx";
import { DiscoverView, SearchResults } from "./SearchResults.tsx";
import type { SearchQuery } from "./searchSuggestions.ts";

const searchPageTabs = [
  { value: "discover", label: "Discover" },
  { value: "explore", label: "Explore Relays" },
  { value: "reviews", label: "Relay Reviews" },
  { value: "following", label: "Following's Favorites" },
] as const;
/**
 * Derived from the table above, so a new tab there extends the type. What the tab shows must still
 * be added to the page by hand.
 */
type SearchPageTab = (typeof searchPageTabs)[number]["value"];

/** Where people look for something, or for nothing in particular. */
export function PrimarySearchPage({ ref }: { ref?: Ref<PageHandle> | undefined }) {
  const accountButton = useContext(AccountButtonContext);
  const layout = useRef<PageHandle>(null);
  const searchBar = useRef<SearchBarHandle>(null);
  const [input, setInput] = useState("");
  // Null means that nothing is being searched, and the tabs are shown.
  const [query, setQuery] = useState<SearchQuery | null>(null);
  const [tab, setTab] = useState<SearchPageTab>("discover");
  const scrollToTop: PageHandle["scrollToTop"] = (behavior) => layout.current?.scrollToTop(behavior);
  // The parent gets only this one method, which passes the call on to the layout. The layout's own
  // handle stays in `layout`, because this page needs it for scrolling too.
  useImperativeHandle(ref, () => ({ scrollToTop }));

  // Null leads back to the tabs and leaves the text in the bar alone. A search with text of its
  // own puts that text into the bar, so that bar and results agree. Scrolling is instant because
  // the content below is replaced.
  function handleSearch(next: SearchQuery | null) {
    setQuery(next);
    if (next?.input) setInput(next.input);
    scrollToTop("instant");
  }
  // Only fills the bar and focuses it. No query is set here, so the reader can change an earlier
  // search before sending it.
  function handleRepeat(text: string) {
    setInput(text);
    searchBar.current?.focus();
  }

  // One element serves both the wide and the mobile title bar, so both have the same text and
  // handlers. Spaces around a search are cut off before it goes into the history.
  const searchBox = (
    <SearchBar
      ref={searchBar}
      input={input}
      setInput={setInput}
      onSearch={handleSearch}
      onSaveHistory={(text) => localStorageService.addSearchHistory(text.trim())}
    />
  );
  return (
    <PrimaryPageLayout
      ref={layout}
      pageName="search"
      titlebar={searchBox}
      mobileTitlebar={
        <>
          {accountButton}
          {searchBox}
        </>
      }
      displayScrollToTopButton
    >
      <SearchFocus searchBar={searchBar} isBlank={!query} />
      {query ? (
        <SearchResults searchParams={query} />
      ) : (
        <>
          <Tabs
            tabs={searchPageTabs}
            value={tab}
            onTabChange={(next) => {
              setTab(next);
              scrollToTop("instant");
            }}
          />
          {tab === "discover" && (
            <>
              <RecentSearches onSelect={handleRepeat} />
              <DiscoverView />
            </>
          )}
          {tab === "explore" && <RelayCollections />}
          {tab === "reviews" && <RelayReviews />}
          {tab === "following" && <FollowingFavoriteRelays />}
        </>
      )}
    </PrimaryPageLayout>
  );
}

interface SearchFocusProps {
  searchBar: RefObject<SearchBarHandle | null>;
  isBlank: boolean;
}

/** Whoever comes to the page without a search can type at once, and so can everybody who has pressed its keys. */
function SearchFocus({ searchBar, isBlank }: SearchFocusProps) {
  const { current, display } = usePrimaryPage();
  const isHere = current === "search";
  // Runs when the page becomes the current one and when a search is cleared. While results are
  // shown, coming back to the page doesn't take the focus.
  useEffect(() => {
    if (isHere && isBlank) searchBar.current?.focus();
  }, [isHere, isBlank, searchBar]);
  // Offers the search field only while this page is both current and displayed. What
  // `provideSearchField` returns is the cleanup, so the offer ends when either changes or the
  // component goes.
  useEffect(() => {
    if (!isHere || !display) return;
    // The focus has to come first, since the browser command inserts text where the cursor is. The
    // command also fires an input event, so the text reaches the state the same way as typed
    // letters.
    return provideSearchField((typed) => {
      searchBar.current?.focus();
      // As typing does: the next letter may come before another drawing.
      if (typed) document.execCommand("insertText", false, typed);
    });
  }, [isHere, display, searchBar]);
  return null;
}

const REVIEW_KINDS = [AdditionalKind.RELAY_REVIEW];

/** Anybody can review anything: only relays that readers can reach are of use to them. */
function isAboutReachableRelay(event: NostrEvent): boolean {
  // The relay under review is named in the "d" tag. Anything but a websocket URL is dropped, as
  // are addresses in a local network. An onion address is dropped only if the reader's setting
  // filters such relays out; with the setting off it stays.
  const url = getDTagValue(event);
  return (
    isWebsocketUrl(url) &&
    !isLocalNetworkUrl(url) &&
    !(isOnionUrl(url) && localStorageService.getFilterOutOnionRelays())
  );
}

function RelayReviews() {
  // The default relays are read once, when the tab is opened, and the array then stays the same.
  // The filter can be empty because the kind is given to the list separately.
  const subRequests = useMemo(() => [{ urls: getDefaultRelayUrls(), filter: {} }], []);
  return (
    <NoteList
      subRequests={subRequests}
      showKinds={REVIEW_KINDS}
      filterFn={isAboutReachableRelay}
      filterMutedNotes
      hideSpam
    />
  );
}
