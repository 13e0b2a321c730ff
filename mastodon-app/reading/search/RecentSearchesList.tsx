/*
 * Shows the stored searches, each with a link that runs it again and a button that removes it, and
 * one button that clears them all. The history is read from storage helpers on each render and not
 * held in state, so whatever changes the list here has to ask for a redraw afterwards.
 */
import { useAutoAnimate } from "@formkit/auto-animate/preact";
import { useState } from "preact/hooks";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { showToastNotice } from "../../core/kit/toasts/showToastNotice.ts";
import { getSearchSuggestion } from "../../core/shell/search/suggestions.tsx";
import {
  addToSearchHistory,
  clearSearchHistory,
  getSearchHistory,
  removeFromSearchHistory,
} from "../../core/state/searchHistory.ts";

const NOTICE_DELAY_MS = 1000;

interface RecentSearchesListProps {
  /** The server that they search again */
  instance: string;
  onItemClick?: (event: MouseEvent) => void;
}

/** What the user has searched for before. */
export function RecentSearchesList({ instance, onItemClick }: RecentSearchesListProps) {
  const [list] = useAutoAnimate<HTMLUListElement>();
  const [, redraw] = useState(0);
  const history = getSearchHistory();
  // Stays below the hooks, so that their number is the same on the render where the last entry
  // goes.
  if (history.length === 0) return null;

  function handleClear() {
    clearSearchHistory();
    redraw(Date.now());
    // The timer is never cancelled: the notice still comes after the list has emptied itself and
    // draws nothing.
    setTimeout(() => showToastNotice(t("Cleared recent searches")), NOTICE_DELAY_MS);
  }
  return (
    <section class="recent-searches">
      <header>
        <h2>
          <Icon icon="history" /> {t("Recent searches")}
        </h2>
        <button type="button" class="btn plain small" onClick={handleClear}>
          {t("Clear all")}
        </button>
      </header>
      <ul ref={list}>
        {history.map(({ query, queryType, timestamp }) => {
          const { label, to, icon } = getSearchSuggestion(query, queryType, instance);
          // The same words can stand here under two types, so the query alone wouldn't be a unique
          // key.
          return (
            <li key={`${query} ${queryType} ${timestamp}`}>
              <Link
                to={to}
                onClick={(event) => {
                  // Stores the search again before the caller's handler runs. There is no redraw,
                  // unlike after a removal.
                  addToSearchHistory(query, queryType);
                  onItemClick?.(event);
                }}
              >
                <Icon icon={icon} class="more-insignificant" /> <span>{label}</span>
              </Link>
              <button
                type="button"
                class="icon-btn"
                onClick={() => {
                  removeFromSearchHistory(query, queryType);
                  redraw(Date.now());
                }}
              >
                <Icon icon="trash" alt={t("Clear")} />
              </button>
            </li>
          );
        })}
      </ul>
    </section>
  );
}
