import { type Ref, useEffect, useRef, useState } from "react";
import { toSearch } from "../../services/links.ts";
import { localStorageService } from "../../services/singletons.ts";
import { BackIconButton } from "../../ui/navigation/BackButton.tsx";
import type { PageHandle } from "../../ui/navigation/PrimaryPageContext.ts";
import { useIsStartPage, usePageUrl, useSecondaryPage } from "../../ui/navigation/SecondaryPageContext.ts";
import { SecondaryPageLayout } from "../../ui/navigation/SecondaryPageLayout.tsx";
import { readSearchQuery } from "./readSearchQuery.ts";
import { SearchBar, type SearchBarHandle } from "./SearchBar.tsx";
import { SearchResults } from "./SearchResults.tsx";
import type { SearchQuery } from "./searchSuggestions.ts";

interface SearchPageProps {
  ref: Ref<PageHandle>;
  index: number;
}

/** The search that an address describes. Another one opens another page, so that Back returns to this. */
export function SearchPage(props: SearchPageProps) {
  const { push } = useSecondaryPage();
  const url = usePageUrl();
  const isByLink = useIsStartPage();
  const searchBar = useRef<SearchBarHandle>(null);
  const [query] = useState(() => readSearchQuery(url.searchParams));
  // Also what this client can't search for: it can be corrected there.
  const ownInput = url.searchParams.get("i") || url.searchParams.get("q") || "";
  const [input, setInput] = useState(ownInput);

  const isBlank = url.search === "";
  useEffect(() => {
    if (isBlank) searchBar.current?.focus();
  }, [isBlank]);

  function handleSearch(next: SearchQuery | null) {
    if (!next) return;
    setInput(ownInput);
    push(toSearch(next));
  }
  const titlebar = (
    <>
      <BackIconButton />
      <SearchBar
        ref={searchBar}
        input={input}
        setInput={setInput}
        onSearch={handleSearch}
        onSaveHistory={(text) => localStorageService.addSearchHistory(text.trim())}
      />
    </>
  );
  return (
    <SecondaryPageLayout {...props} titlebar={titlebar} displayScrollToTopButton>
      <SearchResults searchParams={query} isByLink={isByLink} />
    </SecondaryPageLayout>
  );
}
