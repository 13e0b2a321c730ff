import { useEffect } from "react";
import { useFeed } from "../../providers/contexts/FeedContext.ts";
import { useMuteList } from "../../providers/contexts/MuteListContext.ts";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { forgetOthersScreen, keepLastScreen } from "../../services/lastScreen/keepLastScreen.ts";
import { afterFirstNotes } from "../../services/util/firstNotes.ts";
import { runWhenIdle } from "../../services/util/runWhenIdle.ts";
import { isElementInViewport } from "../../services/util/viewport.ts";
import { usePrimaryPage } from "../../ui/navigation/PrimaryPageContext.ts";
import { modalManager } from "../../ui/overlays/modalManager.ts";

/** What the user has uncovered, opened or translated: at the next start it is as before. */
const CHANGED = '.list-entry[data-changed], .translate-button[aria-pressed="true"]';

/** Names, pictures and numbers are mostly there by then. */
const KEEP_AFTER_MS = 3000;

/** Whether the page looks as it will when it is opened the next time. */
function isAtStart(): boolean {
  const [firstTab] = document.querySelectorAll(".layout-page:not([hidden]) [role=tab]");
  const areas = [
    document.documentElement,
    ...document.querySelectorAll(".layout-page:not([hidden]) .page-area"),
  ];
  return (
    location.pathname === "/" &&
    firstTab?.ariaSelected === "true" &&
    modalManager.modals.length === 0 &&
    ![...document.querySelectorAll(CHANGED)].some(isElementInViewport) &&
    areas.every(({ scrollTop }) => scrollTop <= 0)
  );
}

/**
 * Keeps what the home screen shows for the next start. Other feeds begin with what their relays say. It draws nothing, and
 * is a component so that the page isn't drawn with each way to another one.
 */
export function LastScreenKeeper() {
  const { pubkey, isInitialized, muteListEvent } = useNostr();
  const { listPubkey } = useMuteList();
  const { feedInfo } = useFeed();
  const { current, display } = usePrimaryPage();
  const muteListId = muteListEvent?.id;
  const isHome = display && current === "home" && feedInfo?.feedType === "following";
  const isWanted = isHome && listPubkey === pubkey;

  useEffect(() => {
    if (isInitialized) forgetOthersScreen({ pubkey: pubkey ?? "", muteListId });
  }, [isInitialized, pubkey, muteListId]);

  useEffect(() => {
    if (!pubkey || !isWanted) return;
    const ended = new AbortController();
    const { signal } = ended;
    const keep = () => {
      if (!signal.aborted && isAtStart()) keepLastScreen({ pubkey, muteListId });
    };
    const begin = () => {
      if (signal.aborted) return;
      runWhenIdle(keep);
      document.addEventListener("visibilitychange", () => document.hidden && keep(), { signal });
    };
    const timer = setTimeout(() => void afterFirstNotes().then(begin), KEEP_AFTER_MS);
    return () => {
      ended.abort();
      clearTimeout(timer);
    };
  }, [pubkey, muteListId, isWanted]);
  return null;
}
