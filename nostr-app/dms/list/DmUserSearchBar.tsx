import { MessagesSquare, Search, Settings } from "lucide-react";
import { decode } from "nostr-tools/nip19";
import { useContext, useEffect, useId, useRef, useState } from "react";
import { UserItemSkeleton } from "../../accounts/people/UserItemSkeleton.tsx";
import { UserItem } from "../../notes/people/UserItem.tsx";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { useSearchProfiles } from "../../providers/hooks/useSearchProfiles.ts";
import { isValidPubkey } from "../../services/events/userIds.ts";
import { toDm } from "../../services/links.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { SearchInput } from "../../ui/controls/SearchInput.tsx";
import { AccountButtonContext } from "../../ui/navigation/AccountButtonContext.ts";
import { useSecondaryPage } from "../../ui/navigation/SecondaryPageContext.ts";
import { PageTitle } from "../../ui/navigation/Titlebar.tsx";
import { useModalEntry } from "../../ui/overlays/useModalEntry.ts";
import "./DmUserSearchBar.css";

const DEBOUNCE_MS = 400;
const MAX_RESULTS = 10;

/** The person whom a key or code names by itself. */
export function readPubkey(query: string): string | null {
  const text = query.trim();
  if (isValidPubkey(text)) return text;
  try {
    const { type, data } = decode(text.replace(/^nostr:/i, ""));
    if (type === "npub") return data;
    return type === "nprofile" ? data.pubkey : null;
  } catch {
    return null;
  }
}

function useDebounced(text: string): string {
  const [debounced, setDebounced] = useState("");
  useEffect(() => {
    // What was cleared searches no longer.
    const timer = setTimeout(() => setDebounced(text), text ? DEBOUNCE_MS : 0);
    return () => clearTimeout(timer);
  }, [text]);
  return text ? debounced : "";
}

interface DmUserSearchBarProps {
  showSettings: boolean;
  isSettingsActive: boolean;
  onSettingsClick: () => void;
  mobile?: boolean;
}

/** The title bar of the messages. It turns into a search for somebody to write to. */
export function DmUserSearchBar(props: DmUserSearchBarProps) {
  const { showSettings, isSettingsActive, onSettingsClick, mobile = false } = props;
  const t = useMessages();
  const accountButton = useContext(AccountButtonContext);
  const input = useRef<HTMLInputElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  const [query, setQuery] = useState("");

  function close() {
    setIsOpen(false);
    setQuery("");
    input.current?.blur();
  }
  useModalEntry(isOpen, close, { reportsRemoval: false });

  const controls = showSettings && (
    <>
      <Button
        variant="ghost"
        size="titlebar-icon"
        aria-label={t("New Message")}
        onClick={() => {
          setIsOpen(true);
          input.current?.focus();
        }}
      >
        <Search aria-hidden />
      </Button>
      <Button
        variant={isSettingsActive ? "toggle" : "ghost"}
        size="titlebar-icon"
        aria-label={t("Settings")}
        aria-pressed={isSettingsActive}
        onClick={onSettingsClick}
      >
        <Settings aria-hidden />
      </Button>
    </>
  );
  return (
    <div className="dm-bar" data-mobile={mobile || undefined} data-searching={isOpen || undefined}>
      <div className="dm-bar-title" inert={isOpen}>
        {mobile ? <div>{accountButton}</div> : <MessagesSquare aria-hidden />}
        <PageTitle>{t("Messages")}</PageTitle>
        <div className="dm-bar-controls">{controls}</div>
      </div>
      {isOpen && (
        // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: Escape does the same
        <div className="dm-search-layer" onClick={close} />
      )}
      <SearchInput
        ref={input}
        className="dm-search-input"
        value={query}
        onChange={setQuery}
        placeholder={t("npub, hex key, or username")}
        aria-label={t("npub, hex key, or username")}
        tabIndex={isOpen ? 0 : -1}
        onFocus={() => setIsOpen(true)}
        onBlur={() => !query.trim() && close()}
        onKeyDown={(event) => event.key === "Escape" && close()}
      />
      {isOpen && query.trim() && <SearchResults query={query} onClose={close} />}
    </div>
  );
}

function SearchResults({ query, onClose }: { query: string; onClose: () => void }) {
  const { push } = useSecondaryPage();
  const directPubkey = readPubkey(query);
  const debounced = useDebounced(query.trim());
  const { profiles, isFetching } = useSearchProfiles(directPubkey ? "" : debounced, MAX_RESULTS);
  const pubkeys = directPubkey ? [directPubkey] : profiles.map(({ pubkey }) => pubkey);
  const isSearching = !directPubkey && (isFetching || debounced !== query.trim());
  if (pubkeys.length === 0 && !isSearching) return null;

  function handleChoice(pubkey: string) {
    onClose();
    push(toDm(pubkey));
  }
  return (
    <ul className="dm-search-results" onMouseDown={(event) => event.preventDefault()}>
      {pubkeys.map((pubkey) => (
        <SearchResult key={pubkey} pubkey={pubkey} onChoose={handleChoice} />
      ))}
      {isSearching && (
        <li className="dm-search-pending">
          <UserItemSkeleton hideFollowButton />
        </li>
      )}
    </ul>
  );
}

function SearchResult({ pubkey, onChoose }: { pubkey: string; onChoose: (pubkey: string) => void }) {
  const id = useId();
  return (
    <li>
      <button type="button" aria-labelledby={id} onClick={() => onChoose(pubkey)} />
      <div id={id} inert>
        <UserItem userId={pubkey} hideFollowButton showFollowingBadge />
      </div>
    </li>
  );
}
