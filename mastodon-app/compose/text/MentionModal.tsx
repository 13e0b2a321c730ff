import debounce from "just-debounce-it";
import type { mastodon } from "masto";
import { useEffect, useId, useMemo, useRef, useState } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Loader } from "../../core/kit/Loader.tsx";
import { AccountBlock } from "../../core/kit/people/AccountBlock.tsx";
import { fetchRelationships, type Relationship } from "../../core/kit/people/relationships.ts";
import { Sheet } from "../../core/kit/sheets/Sheet.tsx";
import { isComposingKey } from "../../core/util/isComposingKey.ts";
import { LatestRun } from "../../core/util/latestRun.ts";
import "./MentionModal.css";

const TYPING_MS = 1000;
const LIMIT = 40;

export interface MentionModalProps {
  onClose: () => void;
  onSelect: (acct: string) => void;
  defaultSearchTerm?: string;
}

/** Looks for somebody to mention. */
export function MentionModal({ onClose, onSelect, defaultSearchTerm = "" }: MentionModalProps) {
  const [state, setState] = useState<"default" | "loading" | "error">("default");
  const [accounts, setAccounts] = useState<mastodon.v1.Account[]>([]);
  const [relationships, setRelationships] = useState<Record<string, Relationship>>({});
  const [marked, setMarked] = useState(0);
  /** What the listed ones were found with */
  const [foundWith, setFoundWith] = useState<string>();
  const field = useRef<HTMLInputElement>(null);
  const list = useRef<HTMLDivElement>(null);
  const listId = useId();
  const searches = useRef(new LatestRun());
  const { masto, instance } = clientApi();

  async function search(text: string) {
    const query = text.trim();
    if (!query) return;
    setState("loading");
    try {
      const found = await searches.current.run(() =>
        Promise.resolve(masto.v1.accounts.search.list({ q: query, limit: LIMIT, resolve: false })),
      );
      if (!found) return;
      setAccounts(found);
      setFoundWith(query);
      setMarked(0);
      setState("default");
      const added = await fetchRelationships(found, relationships);
      if (added) setRelationships((known) => ({ ...known, ...added }));
    } catch {
      setState("error");
    }
  }
  const newestSearch = useRef(search);
  newestSearch.current = search;
  const searchSoon = useMemo(
    () => debounce(() => void newestSearch.current(field.current?.value ?? ""), TYPING_MS),
    [],
  );

  useEffect(() => {
    field.current?.focus();
    field.current?.setSelectionRange(defaultSearchTerm.length, defaultSearchTerm.length);
    void search(defaultSearchTerm);
    return () => {
      searchSoon.cancel();
      searches.current.close();
    };
  }, []);

  function select({ acct }: mastodon.v1.Account) {
    onSelect(acct);
    onClose();
  }

  function mark(place: number) {
    const next = (place + accounts.length) % accounts.length;
    setMarked(next);
    list.current?.children[next]?.scrollIntoView({ behavior: "smooth", block: "center" });
  }

  function handleKeyDown(event: KeyboardEvent) {
    const { key, ctrlKey, metaKey, altKey, shiftKey } = event;
    if (ctrlKey || metaKey || altKey || shiftKey || isComposingKey(event) || accounts.length === 0) return;
    const chosen = accounts[marked];
    if (key === "ArrowDown") mark(marked + 1);
    else if (key === "ArrowUp") mark(marked - 1);
    else if (key === "Enter" && event.target === field.current && chosen) {
      // Who is listed belongs to another name than the one typed by now: Enter then searches.
      if (field.current?.value.trim() !== foundWith) return;
      select(chosen);
    } else return;
    event.preventDefault();
  }

  return (
    <Sheet class="mention-sheet" title={t("Search accounts")} onClose={onClose} onKeyDown={handleKeyDown}>
      <form
        class="mention-search"
        onSubmit={(event) => {
          event.preventDefault();
          searchSoon.cancel();
          void search(field.current?.value ?? "");
        }}
      >
        <input
          ref={field}
          type="search"
          role="combobox"
          placeholder={t("Search accounts")}
          aria-label={t("Search accounts")}
          aria-expanded={accounts.length > 0}
          aria-controls={listId}
          aria-activedescendant={accounts[marked] && `${listId}-${marked}`}
          autoComplete="off"
          autoCorrect="off"
          autoCapitalize="off"
          spellcheck={false}
          dir="auto"
          defaultValue={defaultSearchTerm}
          onInput={searchSoon}
        />
      </form>
      {accounts.length > 0 ? (
        <div
          ref={list}
          id={listId}
          role="listbox"
          aria-label={t("Search accounts")}
          class={`mention-list ${state === "loading" ? "is-busy" : ""}`}
        >
          {accounts.map((account, place) => (
            // biome-ignore lint/a11y/useKeyWithClickEvents: the field hears the keys
            <div
              key={account.id}
              id={`${listId}-${place}`}
              role="option"
              aria-selected={place === marked}
              tabIndex={-1}
              onClick={() => select(account)}
            >
              <AccountBlock
                account={account}
                instance={instance}
                avatarSize="xxl"
                relationship={relationships[account.id]}
                showStats
                showActivity
                onClick={() => {}}
              />
              <button type="button" class="icon-btn" title={t("Add")}>
                <Icon icon="plus" size="xl" alt={t("Add")} />
              </button>
            </div>
          ))}
        </div>
      ) : state === "loading" ? (
        <p class="state">
          <Loader abrupt />
        </p>
      ) : (
        (state === "error" || foundWith) && (
          <p class="state">{state === "error" ? t("Error loading accounts") : t("No results")}</p>
        )
      )}
    </Sheet>
  );
}
