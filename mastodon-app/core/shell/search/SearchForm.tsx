import { forwardRef } from "preact/compat";
import { useId, useImperativeHandle, useRef, useState } from "preact/hooks";
import { clientApi } from "../../api/clients.ts";
import { t } from "../../i18n/t.ts";
import { Icon } from "../../kit/icons/Icon.tsx";
import { isCurrentRoute } from "../../kit/links/isCurrentRoute.ts";
import { Link } from "../../kit/links/Link.tsx";
import { navigate, useLocation, useSearchParams } from "../../kit/links/router.tsx";
import { addToSearchHistory, getSearchHistory, type SearchEntry } from "../../state/searchHistory.ts";
import { isComposingKey } from "../../util/isComposingKey.ts";
import { getSearchSuggestion, type ListedSuggestion, listSuggestions, readQuery } from "./suggestions.tsx";
import "./SearchForm.css";

const RECENT_COUNT = 5;

export interface SearchFormHandle {
  setValue(text: string): void;
  focus(): void;
  select(): void;
  blur(): void;
  submit(): void;
}

export interface SearchFormProps {
  /** A search begins, or a suggestion is followed. */
  onSubmit?: () => void;
  /** The page shows what is searched for. */
  onRepeat?: () => void;
}

/** Asks for somebody's posts, whichever kind of results the page shows. */
const POSTS_OF = /^\s*from:/i;
const SEARCH_PAGE = /^(?:\/([^/]+))?\/search$/;

/** The search field, with what was searched before and what the typed text can mean. */
export const SearchForm = forwardRef<SearchFormHandle, SearchFormProps>(({ onSubmit, onRepeat }, ref) => {
  const [params] = useSearchParams();
  const { pathname } = useLocation();
  const searchPage = SEARCH_PAGE.exec(pathname);
  const [text, setText] = useState((searchPage && params.get("q")) ?? "");
  const isPostsOf = POSTS_OF.test(text);
  // People are named as on the user's own server, and others show visitors no posts.
  const server = isPostsOf ? undefined : searchPage?.[1];
  const searchPath = server ? pathname : "/search";
  const { instance } = clientApi({ instance: server });
  const shownType = searchPage && params.get("type");
  const type = isPostsOf && shownType !== "statuses" ? null : shownType;
  const [isOpen, setOpen] = useState(false);
  const [marked, setMarked] = useState(0);
  const [recent, setRecent] = useState<SearchEntry[]>([]);
  const field = useRef<HTMLInputElement>(null);
  const form = useRef<HTMLFormElement>(null);
  const list = useRef<HTMLDivElement>(null);
  const listId = useId();

  useImperativeHandle(ref, () => ({
    setValue: setText,
    focus: () => field.current?.focus(),
    select: () => field.current?.select(),
    blur: () => field.current?.blur(),
    submit: () => form.current?.requestSubmit(),
  }));

  const items: ListedSuggestion[] = text.trim()
    ? listSuggestions(text, type, instance, recent)
    : recent.map((entry) => ({
        ...getSearchSuggestion(entry.query, entry.queryType, instance),
        key: `${entry.query} ${entry.queryType} ${entry.timestamp}`,
        queryType: entry.queryType,
        entry,
      }));
  const isRecent = !text.trim() && items.length > 0;
  const isListed = isOpen && items.length > 0;

  function handleSubmit(event: Event) {
    event.preventDefault();
    const query = readQuery(text);
    const wanted = `?q=${encodeURIComponent(query)}${type ? `&type=${encodeURIComponent(type)}` : ""}`;
    const to = query ? searchPath + wanted : searchPath;
    if (isCurrentRoute(to)) onRepeat?.();
    else navigate(to);
    addToSearchHistory(query, type);
    setOpen(false);
    onSubmit?.();
  }

  function handleInput({ currentTarget }: { currentTarget: HTMLInputElement }) {
    setText(currentTarget.value);
    setMarked(0);
    setOpen(true);
  }

  /** The field's own control has emptied it. */
  function handleSearch({ currentTarget }: { currentTarget: HTMLInputElement }) {
    if (!currentTarget.value && searchPage) navigate(pathname);
  }

  function follow({ entry, queryType, to }: ListedSuggestion) {
    if (isCurrentRoute(to)) onRepeat?.();
    addToSearchHistory(entry?.query ?? text, queryType);
    setOpen(false);
    onSubmit?.();
  }

  function handleEscape(event: KeyboardEvent) {
    if (event.key !== "Escape" || isComposingKey(event)) return;
    // It may lie on an item.
    field.current?.focus();
    setOpen(false);
  }

  function handleFocusOut({ relatedTarget }: FocusEvent) {
    setMarked(-1);
    if (!(relatedTarget instanceof Node && form.current?.contains(relatedTarget))) setOpen(false);
  }

  function handleKeyDown(event: KeyboardEvent) {
    const { key } = event;
    if (isComposingKey(event) || !isOpen || items.length === 0) return;
    if (key === "ArrowDown" || key === "Down") {
      event.preventDefault();
      setMarked(Math.min(marked + 1, items.length - 1));
    } else if (key === "ArrowUp" || key === "Up") {
      event.preventDefault();
      setMarked(marked < 0 ? items.length - 1 : Math.max(marked - 1, 0));
    } else if (key === "Enter" && marked >= 0) {
      event.preventDefault();
      list.current?.querySelectorAll<HTMLAnchorElement>("a.search-popover-item")[marked]?.click();
    }
  }

  return (
    <form
      ref={form}
      class="search-popover-container"
      onSubmit={handleSubmit}
      onKeyDown={handleEscape}
      onFocusOut={handleFocusOut}
    >
      <input
        ref={field}
        name="q"
        type="search"
        role="combobox"
        value={text}
        placeholder={t("Search")}
        aria-label={t("Search")}
        aria-expanded={isListed}
        aria-controls={listId}
        aria-activedescendant={isListed && marked >= 0 ? `${listId}-${marked}` : undefined}
        dir="auto"
        autocomplete="off"
        autocorrect="off"
        autocapitalize="off"
        spellcheck={false}
        enterkeyhint="search"
        onInput={handleInput}
        onSearch={handleSearch}
        onFocus={() => {
          setRecent(getSearchHistory(RECENT_COUNT));
          setOpen(true);
          setMarked(0);
        }}
        onKeyDown={handleKeyDown}
      />
      {/* biome-ignore lint/a11y/noStaticElementInteractions: a press on an item leaves the focus in the field */}
      <div
        ref={list}
        class="search-popover"
        hidden={!isListed}
        onMouseDown={(event) => event.preventDefault()}
      >
        {isRecent && (
          <p class="search-popover-header">
            <Icon icon="history" /> {t("Recent searches")}
          </p>
        )}
        <div id={listId} role="listbox" aria-label={t("Search")}>
          {items.map((item, position) => (
            <Link
              key={item.key}
              id={`${listId}-${position}`}
              role="option"
              aria-selected={position === marked}
              to={item.to}
              class={position === marked ? "search-popover-item focus" : "search-popover-item"}
              onClick={() => follow(item)}
            >
              <Icon icon={item.icon} class="more-insignificant" />
              <span>{item.label}</span>
            </Link>
          ))}
        </div>
        {isRecent && (
          <Link to={searchPath} class="search-popover-more" onClick={onSubmit}>
            <Icon icon="more2" class="more-insignificant" />
            <span>{t("See all")}</span>
          </Link>
        )}
      </div>
    </form>
  );
});
