/*
 * Edits a list of relay addresses that its parent owns. It keeps no copy: adding and removing
 * build a new array and pass it to onChange, and the rows follow when the parent hands down the
 * new urls. Addresses are compared in normalized form, while the stored ones are shown as they
 * are. Exact repeats share one row, which also keeps the React keys unique.
 */
import { X } from "lucide-react";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { normalizeUrl } from "../../../services/util/url.ts";
import { isWebsocketUrl } from "../../../services/util/urlTests.ts";
import { Button } from "../../../ui/controls/Button.tsx";
import { RelayIcon } from "../../../ui/images/RelayIcon.tsx";
import { AddField } from "./AddField.tsx";
import "./RelayUrlsEditor.css";

interface RelayUrlsEditorProps {
  urls: string[];
  /** Gets the whole list after each change. What takes a while gives whether it was saved. */
  onChange: (urls: string[]) => Promise<boolean> | undefined;
}

/** Relays that can be taken out, and a field for one more. */
export function RelayUrlsEditor({ urls, onChange }: RelayUrlsEditorProps) {
  const t = useMessages();
  // Stored lists may have an address in another form.
  const holds = (url: string) => urls.some((known) => normalizeUrl(known) === url);

  // Gives the message to show, or undefined when the text may be added. The duplicate test needs
  // the normalized address, so text that yields none is turned down first.
  function check(text: string): string | undefined {
    const url = normalizeUrl(text);
    if (!url) return t("Invalid relay URL");
    if (holds(url)) return t("Relay already exists");
    return isWebsocketUrl(url) ? undefined : t("invalid relay URL");
  }
  function handleRemove(url: string) {
    const removed = normalizeUrl(url);
    // Compares normalized forms, so if the list holds one relay in two spellings, a single press
    // takes out both. The guard leaves the list alone when the address can't be normalized.
    if (removed) onChange(urls.filter((known) => normalizeUrl(known) !== removed));
  }
  return (
    <div className="relay-urls-editor">
      {urls.length > 0 && (
        <ul>
          {[...new Set(urls)].map((url) => (
            <RelayUrlItem key={url} url={url} onRemove={() => handleRemove(url)} />
          ))}
        </ul>
      )}
      <AddField
        placeholder={t("Add a new relay")}
        check={check}
        onAdd={(text) => onChange([...urls, normalizeUrl(text)])}
        addsOnLeaving
      />
    </div>
  );
}

/**
 * The address is part of the button's label, so that screen readers can tell the remove buttons of
 * several rows apart.
 */
function RelayUrlItem({ url, onRemove }: { url: string; onRemove: () => void }) {
  const t = useMessages();
  return (
    <li>
      <RelayIcon url={url} className="relay-urls-icon" />
      <span dir="ltr">{url}</span>
      <Button variant="ghost" size="icon" aria-label={`${t("Remove")}: ${url}`} onClick={onRemove}>
        <X aria-hidden />
      </Button>
    </li>
  );
}
