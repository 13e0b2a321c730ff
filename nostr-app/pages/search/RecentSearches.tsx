import { X } from "lucide-react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { SectionHeader } from "../../ui/SectionHeader.tsx";
import "./RecentSearches.css";

interface RecentSearchesProps {
  /** The newest first. */
  history: string[];
  onSelect: (text: string) => void;
  onRemove: (text: string) => void;
  onClear: () => void;
}

/** What was searched for on this device. */
export function RecentSearches({ history, onSelect, onRemove, onClear }: RecentSearchesProps) {
  const t = useMessages();
  if (history.length === 0) return null;
  return (
    <section className="recent-searches">
      <SectionHeader
        title={t("Recent Searches")}
        action={
          <Button variant="link" size="sm" onClick={onClear}>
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
              onClick={() => onRemove(text)}
            >
              <X aria-hidden />
            </button>
          </li>
        ))}
      </ul>
    </section>
  );
}
