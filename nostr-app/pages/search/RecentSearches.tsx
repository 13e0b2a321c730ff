import { X } from "lucide-react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { localStorageService } from "../../services/singletons.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { useStored } from "../../ui/navigation/useStored.ts";
import { SectionHeader } from "../../ui/SectionHeader.tsx";
import "./RecentSearches.css";

/** What was searched for on this device, also on pages above this one, the newest first. */
export function RecentSearches({ onSelect }: { onSelect: (text: string) => void }) {
  const t = useMessages();
  const [history, lookAgain] = useStored(localStorageService.getSearchHistory);

  function handleRemove(text: string) {
    localStorageService.removeSearchHistory(localStorageService.getSearchHistory().indexOf(text));
    lookAgain();
  }
  function handleClear() {
    localStorageService.clearSearchHistory();
    lookAgain();
  }

  if (history.length === 0) return null;
  return (
    <section className="recent-searches">
      <SectionHeader
        title={t("Recent Searches")}
        action={
          <Button variant="link" size="sm" onClick={handleClear}>
            {t("Clear all")}
          </Button>
        }
      />
      <ul>
        {history.map((text) => (
          <li key={text}>
            <button type="button" className="recent-search" onClick={() => onSelect(text)}>
              <span dir="auto">{text}</span>
            </button>
            <button
              type="button"
              className="recent-search-remove"
              aria-label={`${t("Remove")}: ${text}`}
              onClick={() => handleRemove(text)}
            >
              <X aria-hidden />
            </button>
          </li>
        ))}
      </ul>
    </section>
  );
}
