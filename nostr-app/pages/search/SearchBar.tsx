import { type KeyboardEvent, type Ref, useEffect, useId, useImperativeHandle, useRef, useState } from "react";
import { UserItemSkeleton } from "../../accounts/people/UserItemSkeleton.tsx";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { useSearchProfiles } from "../../providers/hooks/useSearchProfiles.ts";
import { toExternalContent, toNote } from "../../services/links.ts";
import { isComposing } from "../../services/util/isComposing.ts";
import { SearchInput } from "../../ui/controls/SearchInput.tsx";
import { OutsideLayer } from "../../ui/menus/OutsideLayer.tsx";
import { useSecondaryPage } from "../../ui/navigation/SecondaryPageContext.ts";
import { useModalEntry } from "../../ui/overlays/useModalEntry.ts";
import { SearchSuggestionItem } from "./SearchSuggestionItem.tsx";
import {
  getSearchSuggestions,
  getUserSearch,
  type SearchQuery,
  SUGGESTED_USER_COUNT,
} from "./searchSuggestions.ts";
import "./SearchBar.css";

const USER_SEARCH_DELAY_MS = 500;

export interface SearchBarHandle {
  focus: () => void;
  blur: () => void;
}

interface SearchBarProps {
  ref?: Ref<SearchBarHandle>;
  input: string;
  setInput: (input: string) => void;
  /** Gets what was chosen, and null when the box is emptied. */
  onSearch: (query: SearchQuery | null) => void;
  /** Gets the text for which something was chosen. */
  onSaveHistory: (input: string) => void;
}

/** The search box. It offers all that the text can mean; notes and outside pages open from here. */
export function SearchBar({ ref, input, setInput, onSearch, onSaveHistory }: SearchBarProps) {
  const t = useMessages();
  const { push } = useSecondaryPage();
  const listId = useId();
  const field = useRef<HTMLInputElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  const { suggestions, isSearchingUsers } = useSuggestions(input, isOpen);
  const { index, select } = useSelection(input, suggestions);
  const isShown = isOpen && suggestions.length > 0;
  useModalEntry(isShown, () => setIsOpen(false), { reportsRemoval: true });
  useImperativeHandle(ref, () => ({
    focus: () => field.current?.focus({ preventScroll: true }),
    blur: () => field.current?.blur(),
  }));

  function close() {
    setIsOpen(false);
    field.current?.blur();
  }
  function handleChange(text: string) {
    setInput(text);
    setIsOpen(document.activeElement === field.current);
    if (!text) onSearch(null);
  }
  function handleChoose(query: SearchQuery) {
    onSaveHistory(input);
    close();
    if (query.type === "note") push(toNote(query.search));
    else if (query.type === "externalContent") push(toExternalContent(query.search));
    else onSearch(query);
  }
  function handleKeyDown(event: KeyboardEvent) {
    const count = suggestions.length;
    // An input method uses the same keys for its own list.
    if (isComposing(event.nativeEvent)) return;
    if (event.key === "Enter") {
      event.stopPropagation();
      const query = suggestions[Math.max(index, 0)];
      if (query) handleChoose(query);
    } else if (event.key === "ArrowDown" || event.key === "ArrowUp") {
      event.preventDefault();
      const step = event.key === "ArrowDown" ? 1 : -1;
      select(suggestions[(index + step + count) % count]);
    } else if (event.key === "Escape") close();
  }

  return (
    <search className="search-bar">
      <SearchInput
        ref={field}
        value={input}
        onChange={handleChange}
        placeholder={t("People, keywords, or relays")}
        aria-label={t("Search")}
        role="combobox"
        aria-autocomplete="list"
        aria-expanded={isShown}
        aria-controls={isShown ? listId : undefined}
        aria-activedescendant={isShown && index >= 0 ? `${listId}-${index}` : undefined}
        enterKeyHint="search"
        autoCapitalize="none"
        spellCheck={false}
        onFocus={() => setIsOpen(true)}
        onBlur={() => setIsOpen(false)}
        onKeyDown={handleKeyDown}
      />
      {isShown && (
        <>
          <OutsideLayer onClose={close} />
          <div
            id={listId}
            className="search-suggestions"
            role="listbox"
            aria-label={t("Search")}
            onMouseDown={(event) => event.preventDefault()}
          >
            {suggestions.map((query, place) => (
              <SearchSuggestionItem
                key={`${query.type} ${query.search}`}
                id={`${listId}-${place}`}
                query={query}
                isSelected={place === index}
                onClick={() => handleChoose(query)}
              />
            ))}
            {isSearchingUsers && <UserItemSkeleton hideFollowButton />}
          </div>
        </>
      )}
    </search>
  );
}

/** People are searched for once the typing pauses, and not before somebody looks at the list. */
function useSuggestions(input: string, isOpen: boolean) {
  const [settledInput, setSettledInput] = useState(input);
  useEffect(() => {
    const timer = setTimeout(() => setSettledInput(input), USER_SEARCH_DELAY_MS);
    return () => clearTimeout(timer);
  }, [input]);
  const { profiles, isFetching } = useSearchProfiles(
    isOpen ? getUserSearch(settledInput) : "",
    SUGGESTED_USER_COUNT,
  );
  return {
    suggestions: getSearchSuggestions(input, profiles),
    isSearchingUsers: isFetching && profiles.length < SUGGESTED_USER_COUNT,
  };
}

/** People come and go while the text stays, so the choice belongs to an entry and not to a place. */
function useSelection(input: string, suggestions: SearchQuery[]) {
  const [selected, setSelected] = useState<{ input: string; query: SearchQuery | undefined }>();
  const query = selected?.input === input ? selected.query : undefined;
  return {
    index: suggestions.findIndex(({ type, search }) => type === query?.type && search === query.search),
    select: (next: SearchQuery | undefined) => setSelected({ input, query: next }),
  };
}
