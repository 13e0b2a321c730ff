import type { ReactNode } from "react";
import { Callout } from "../../../accounts/custody/Callout.tsx";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { DEFAULT_RELAY_URLS, DEFAULT_SEARCH_RELAY_URLS } from "../../../services/constants/urls.ts";
import { clientService, localStorageService } from "../../../services/singletons.ts";
import { Button } from "../../../ui/controls/Button.tsx";
import { useStored } from "../../../ui/navigation/useStored.ts";
import { RelayUrlsEditor } from "../relays/RelayUrlsEditor.tsx";
import "./RelayListEditors.css";

/** Where people are looked up, and where notes go of those who have no relays. */
export function DefaultRelaysEditor() {
  const t = useMessages();
  return (
    <RelayListEditor
      title={t("Default relays")}
      description={t("Default relays description")}
      warning={<Callout variant="alert" title={t("Default relays warning")} />}
      builtInUrls={DEFAULT_RELAY_URLS}
      read={localStorageService.getDefaultRelayUrls}
      write={localStorageService.setDefaultRelayUrls}
    />
  );
}

export function SearchRelaysEditor() {
  const t = useMessages();
  return (
    <RelayListEditor
      title={t("Search relays")}
      description={t("Relays used for searching notes (NIP-50)")}
      builtInUrls={DEFAULT_SEARCH_RELAY_URLS}
      read={localStorageService.getSearchRelayUrls}
      write={localStorageService.setSearchRelayUrls}
    />
  );
}

interface RelayListEditorProps {
  title: string;
  description: string;
  warning?: ReactNode;
  builtInUrls: readonly string[];
  read: () => string[];
  write: (urls: string[]) => void;
}

/** Every change holds at once. */
function RelayListEditor({ title, description, warning, builtInUrls, read, write }: RelayListEditorProps) {
  const t = useMessages();
  // The next change begins with what is on view.
  const [urls, lookAgain] = useStored(read);

  function handleChange(next: string[]): undefined {
    write(next);
    clientService.refreshTrustedRelays();
    lookAgain();
  }
  return (
    <div className="relay-list-editor">
      <header>
        <h3>{title}</h3>
        <Button variant="outline" size="sm" onClick={() => handleChange([...builtInUrls])}>
          {t("Reset to default")}
        </Button>
      </header>
      <p>{description}</p>
      {warning}
      <RelayUrlsEditor urls={urls} onChange={handleChange} />
    </div>
  );
}
