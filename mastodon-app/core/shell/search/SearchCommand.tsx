import { useEffect, useRef, useState } from "preact/hooks";
import { useHotkeys } from "react-hotkeys-hook";
import { useSnapshot } from "valtio";
import { useLocation } from "../../kit/links/router.tsx";
import { isSheetOpen } from "../../kit/sheets/sheetStack.ts";
import { CloseRequests } from "../../kit/sheets/useCloseWatcher.ts";
import { states } from "../../state/states.ts";
import { isComposingKey } from "../../util/isComposingKey.ts";
import { uncoverPage } from "../../util/uncoverPage.ts";
import { SearchForm, type SearchFormHandle } from "./SearchForm.tsx";
import "./SearchCommand.css";

const FOCUS_DELAY_MS = 150;

const isModified = ({ metaKey, ctrlKey, altKey, shiftKey }: KeyboardEvent) =>
  metaKey || ctrlKey || altKey || shiftKey;

/** The search that "/" opens over any page. */
export function SearchCommand({ onClose = () => {} }: { onClose?: () => void }) {
  const { showSearchCommand } = useSnapshot(states);
  const [isOpen, setOpen] = useState(false);
  const form = useRef<SearchFormHandle>(null);

  useEffect(() => {
    if (!showSearchCommand) return;
    const { query } = showSearchCommand;
    states.showSearchCommand = false;
    setOpen(true);
    setTimeout(() => {
      if (query) form.current?.setValue(query);
      form.current?.focus();
    }, FOCUS_DELAY_MS);
  }, [showSearchCommand]);

  function close() {
    form.current?.blur();
    setOpen(false);
    onClose();
  }

  /** In the field, and wherever the focus went from there */
  function handleEscape(event: KeyboardEvent) {
    if (event.key !== "Escape" || isModified(event) || isComposingKey(event) || event.defaultPrevented)
      return;
    event.preventDefault();
    close();
  }

  const { pathname } = useLocation();
  useEffect(() => setOpen(false), [pathname]);

  const hasOwnSearch = pathname === "/yip";
  useHotkeys("*", (event) => {
    const { key, code } = event;
    if (isOpen) handleEscape(event);
    // That page has a search of its own under the same key.
    if (key === "?" || hasOwnSearch) return;
    const isPlaceFree = pathname !== "/search" && !isSheetOpen() && !isModified(event);
    // A full stop there means what it does everywhere.
    if (key !== "/" && !(code === "Slash" && key !== "." && isPlaceFree)) return;
    event.preventDefault();
    setOpen(true);
    setTimeout(() => {
      form.current?.focus();
      form.current?.select();
    });
  });

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the backdrop; the keyboard closes with Escape
    <div
      id="search-command-container"
      hidden={!isOpen}
      onClick={({ target, currentTarget }) => target === currentTarget && close()}
      onKeyDown={handleEscape}
    >
      {isOpen && <CloseRequests onRequest={close} />}
      <SearchForm ref={form} onSubmit={close} onRepeat={uncoverPage} />
    </div>
  );
}
