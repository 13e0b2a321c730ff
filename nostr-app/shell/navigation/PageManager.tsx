/*
 * Ties the browser's history to the pages on the screen. The page history yields the stack of
 * secondary pages, and its start address decides the first primary page, so it must exist before
 * usePrimaryPages runs. PageLayout gets the mounted primary pages and the stack as props, while
 * contexts hand navigate and the history to everything below.
 */
import { useEffect, useLayoutEffect, useMemo, useState, useSyncExternalStore } from "react";
import { provideViewedPageState } from "../../accounts/session/addressLogin.ts";
import { ComposerProvider } from "../../compose/editor/ComposerProvider.tsx";
import { NotificationProvider } from "../../feeds/notifications/NotificationProvider.tsx";
import { CurrentRelaysProvider } from "../../providers/CurrentRelaysProvider.tsx";
import { useScreenSize } from "../../providers/contexts/ScreenSizeContext.ts";
import { useUserPreferences } from "../../providers/contexts/UserPreferencesContext.ts";
import { useLatest } from "../../providers/hooks/useLatest.ts";
import { withTabName } from "../../services/settings/tabCopy.ts";
import { AccountButtonContext } from "../../ui/navigation/AccountButtonContext.ts";
import { PrimaryPageContext, type PrimaryPageName } from "../../ui/navigation/PrimaryPageContext.ts";
import { CurrentIndexContext, SecondaryPageContext } from "../../ui/navigation/SecondaryPageContext.ts";
import { askForSearchField, keepFirstLetters } from "../../ui/navigation/searchRequests.ts";
import { modalManager } from "../../ui/overlays/modalManager.ts";
import { MobileAccountButton } from "../account/MobileAccountButton.tsx";
import { isSearchKey } from "./isSearchKey.ts";
import { PageLayout } from "./PageLayout.tsx";
import { createPageHistory, type PageHistory } from "./pageHistory.ts";
import { createPrimaryPageState, showPrimaryPage } from "./primaryPageState.ts";
import { primaryPageRefs } from "./primaryPages.tsx";
import { findAndCreateComponent } from "./routes.tsx";
import { routeTable } from "./routeTable.ts";

/**
 * One element for good, so that this context's value stays the same however often PageManager
 * draws.
 */
const ACCOUNT_BUTTON = <MobileAccountButton />;

/** The pages above the primary ones, in step with the browser's history from the first drawing on. */
function useSecondaryPages(maxStackSize: number) {
  // Made once, in the first drawing. A later change of maxStackSize doesn't reach this history.
  const [pages] = useState(() =>
    createPageHistory({
      createPage: (url, index) => findAndCreateComponent(routeTable, url, index),
      maxStackSize,
    }),
  );
  const { stack } = useSyncExternalStore(pages.listen, pages.get);
  useEffect(() => pages.connect(), [pages]);
  // Hands over a function, not a value, so the entry is the one on view when somebody asks.
  useEffect(() => provideViewedPageState(() => withTabName(pages.get().entry)), [pages]);
  return { pages, stack };
}

function usePrimaryPages(pages: PageHistory) {
  const { enableSingleColumnLayout } = useUserPreferences();
  const [state, setState] = useState(() => createPrimaryPageState(pages.startAddress));
  // Read through a getter, so that navigate stays the same function when the page or the layout
  // changes. Otherwise the key listener would be set anew each time.
  const getLatest = useLatest({ current: state.current, enableSingleColumnLayout });
  const navigate = useMemo(
    () => (name: PrimaryPageName, props?: object) => {
      const latest = getLatest();
      setState((shown) => showPrimaryPage(shown, name, props));
      // This is the page from before the call: choosing "search" while it is current scrolls it
      // up, and coming from another page doesn't.
      if (latest.current === name) primaryPageRefs[name].current?.scrollToTop("smooth");
      // In a single column the primary page shows only when the stack is empty, so the pages above
      // must go. Beside a second column they may stay.
      if (latest.enableSingleColumnLayout) pages.closeAll();
    },
    [pages, getLatest],
  );
  return { ...state, navigate };
}

/** Control or Command and "k" lead to the search, unless something that may hold typed text lies over the page. */
function useSearchKey(navigate: (name: PrimaryPageName) => void): void {
  const { isSmallScreen } = useScreenSize();
  useEffect(() => {
    if (isSmallScreen) return;
    const handleKey = (event: KeyboardEvent) => {
      if (!isSearchKey(event)) return;
      // Comes before the check for dialogs, so that the browser's own action for these keys is
      // held back even when nothing else happens.
      event.preventDefault();
      if (modalManager.modals.length > 0) return;
      navigate("search");
      askForSearchField();
    };
    window.addEventListener("keydown", handleKey);
    return () => window.removeEventListener("keydown", handleKey);
  }, [isSmallScreen, navigate]);
}

/** Whoever comes to the search begins to type, and the code of its page may still be on its way. */
function useFirstLetters(isSearchOnView: boolean): void {
  // At once: the first letter may come with the first drawing.
  useLayoutEffect(() => {
    // Refs of children are set before this effect runs, so an empty one means that the search page
    // isn't drawn yet. What keepFirstLetters returns is the effect's cleanup.
    const isOnItsWay = isSearchOnView && !primaryPageRefs.search.current;
    return isOnItsWay ? keepFirstLetters() : undefined;
  }, [isSearchOnView]);
}

interface PageManagerProps {
  /** So many of the newest pages stay as they were left; others are made anew. */
  maxStackSize?: number;
}

export function PageManager({ maxStackSize = 5 }: PageManagerProps) {
  const { pages, stack } = useSecondaryPages(maxStackSize);
  const { current, mounted, navigate } = usePrimaryPages(pages);
  const { enableSingleColumnLayout } = useUserPreferences();
  useSearchKey(navigate);

  // With one column and two pages in the stack this is false; with two columns it is true whatever
  // the stack holds.
  const display = !enableSingleColumnLayout || stack.length === 0;
  useFirstLetters(current === "search" && display);
  // Kept while its parts are the same, or every drawing would also redraw all readers of the
  // context.
  const primary = useMemo(() => ({ navigate, current, display }), [navigate, current, display]);
  return (
    <PrimaryPageContext value={primary}>
      <SecondaryPageContext value={pages}>
        <CurrentRelaysProvider>
          <NotificationProvider>
            <AccountButtonContext value={ACCOUNT_BUTTON}>
              <ComposerProvider>
                <CurrentIndexContext value={stack.at(-1)?.index ?? -1}>
                  <PageLayout primaryPages={mounted} stack={stack} />
                </CurrentIndexContext>
              </ComposerProvider>
            </AccountButtonContext>
          </NotificationProvider>
        </CurrentRelaysProvider>
      </SecondaryPageContext>
    </PrimaryPageContext>
  );
}
