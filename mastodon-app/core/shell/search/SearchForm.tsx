import { forwardRef } from "preact/compat";
import { useEffect, useImperativeHandle, useRef, useState } from "preact/hooks";
import { clientApi } from "../../api/clients.ts";
import { t } from "../../i18n/t.ts";
import { Icon } from "../../kit/icons/Icon.tsx";
import { Link } from "../../kit/links/Link.tsx";
import { navigate, useLocation, useSearchParams } from "../../kit/links/router.tsx";
import { addToSearchHistory, getSearchHistory } from "../../state/searchHistory.ts";
import { getSearchSuggestion, type ListedSuggestion, listSuggestions } from "./suggestions.tsx";
import "./SearchForm.css";

const RECENT_COUNT = 5;
/** A press on an item takes the focus from the field before it counts as a click. */
const CLOSE_DELAY_MS = 100;

export interface SearchFormHandle {
  setValue(text: string): void;
  focus(): void;
  select(): void;
  blur(): void;
  submit(): void;
}

export interface SearchFormProps {
  /** Whether the place that it stands in is hidden */
  hidden?: boolean;
  /** A search begins, or a suggestion is followed. */
  onSubmit?: () => void;
}

const isSearchPage = (path: string) => /^\/([^/]+\/)?search$/.test(path);

/** The search field, with what was searched before and what the typed text can mean. */
export const SearchForm = forwardRef<SearchFormHandle, SearchFormProps>(({ hidden, onSubmit }, ref) => {
  const { instance } = clientApi();
  const [params, setParams] = useSearchParams();
  const { pathname } = useLocation();
  const isOnSearchPage = isSearchPage(pathname);
  const type = isOnSearchPage ? params.get("type") : null;
  const [text, setText] = useState(isOnSearchPage ? (params.get("q") ?? "") : "");
  const [isOpen, setOpen] = useState(false);
  const [marked, setMarked] = useState(0);
  const [recent, setRecent] = useState(() => getSearchHistory(RECENT_COUNT));
  const field = useRef<HTMLInputElement>(null);
  const form = useRef<HTMLFormElement>(null);
  const list = useRef<HTMLDivElement>(null);

  useEffect(() => setRecent(getSearchHistory(RECENT_COUNT)), [hidden]);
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

  function handleSubmit(event: Event) {
    event.preventDefault();
    const query = text.trim();
    const wanted = new URLSearchParams({ ...(query && { q: query }), ...(query && type && { type }) });
    if (isOnSearchPage) setParams(wanted);
    else navigate(query ? `/search?${wanted}` : "/search");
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
    if (!currentTarget.value && isOnSearchPage) setParams({});
  }

  function follow({ entry, queryType }: ListedSuggestion) {
    addToSearchHistory(entry?.query ?? text, queryType);
    setOpen(false);
    onSubmit?.();
  }

  function handleKeyDown(event: KeyboardEvent) {
    if (event.isComposing) return;
    const { key } = event;
    if (key === "Escape") setOpen(false);
    if (!isOpen || items.length === 0) return;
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
    <form ref={form} class="search-popover-container" onSubmit={handleSubmit}>
      <input
        ref={field}
        name="q"
        type="search"
        value={text}
        placeholder={t("Search")}
        aria-label={t("Search")}
        dir="auto"
        autocomplete="off"
        autocorrect="off"
        autocapitalize="off"
        spellcheck={false}
        enterkeyhint="search"
        onInput={handleInput}
        onSearch={handleSearch}
        onFocus={() => {
          setOpen(true);
          setMarked(0);
        }}
        onBlur={() => {
          setTimeout(() => setOpen(false), CLOSE_DELAY_MS);
          setMarked(-1);
        }}
        onKeyDown={handleKeyDown}
      />
      <div ref={list} class="search-popover" hidden={!isOpen || items.length === 0}>
        {isRecent && (
          <p class="search-popover-header">
            <Icon icon="history" /> {t("Recent searches")}
          </p>
        )}
        {items.map((item, position) => (
          <Link
            key={item.key}
            to={item.to}
            class={position === marked ? "search-popover-item focus" : "search-popover-item"}
            onClick={() => follow(item)}
          >
            <Icon icon={item.icon} class="more-insignificant" />
            <span>{item.label}</span>
          </Link>
        ))}
        {isRecent && (
          <Link to="/search" class="search-popover-more" onClick={onSubmit}>
            <Icon icon="more2" class="more-insignificant" />
            <span>{t("See all")}</span>
          </Link>
        )}
      </div>
    </form>
  );
});
