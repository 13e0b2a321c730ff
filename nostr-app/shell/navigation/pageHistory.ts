import { nameHistoryEntry, withTabName } from "../../services/settings/tabCopy.ts";
import { createStore } from "../../services/util/store.ts";
import { modalManager } from "../../ui/overlays/modalManager.ts";
import { createPageRules, isCurrentPage, type PagesOnView, type Step } from "./pageRules.ts";
import type { SecondaryPage } from "./routes.tsx";

const LONGEST_STEP_MS = 1000;

const getAddress = () => location.pathname + location.search + location.hash;

/** A bare code of a person or note leads to its page. A path that begins with two slashes would name another host. */
export function rewriteStartAddress(startAddress: string): string {
  const address = startAddress.replace(/^\/{2,}/, "/");
  if (/^\/(npub1|nprofile1)/.test(address)) return `/users${address}`;
  if (/^\/(note1|nevent1|naddr1)/.test(address)) return `/notes${address}`;
  return address;
}

/** False after a reload, or when the browser has come back from another site. */
function isFreshStart(): boolean {
  const [navigation] = performance.getEntriesByType("navigation");
  return !(navigation instanceof PerformanceNavigationTiming) || navigation.type === "navigate";
}

interface PageHistoryOptions {
  createPage: (url: string, index: number) => SecondaryPage | undefined;
  maxStackSize: number;
  isFresh?: boolean;
}

/** The pages that lie open above the primary ones, in step with the browser's history. */
export function createPageHistory({
  createPage,
  maxStackSize,
  isFresh = isFreshStart(),
}: PageHistoryOptions) {
  const rules = createPageRules(createPage, maxStackSize);
  const startAddress = rewriteStartAddress(getAddress());
  // Known before the first drawing. The history is written once the client is on view.
  const start = rules.start({ address: startAddress, state: history.state, isFresh });
  const view = createStore<PagesOnView<SecondaryPage>>(start.view);
  let isStarted = false;

  function apply({ view: next, commands }: Step<SecondaryPage>): void {
    for (const command of commands) {
      if (command.type === "go") history.go(command.delta);
      else if (command.type === "push") history.pushState(withTabName(command.state), "", command.url);
      else history.replaceState(withTabName(command.state), "", command.url);
    }
    if (next !== view.get()) view.set(next);
  }

  const guardStart = () => apply(rules.guardStart(view.get(), getAddress()));

  function guardOverlay(): void {
    if (modalManager.modals.length > 0) guardStart();
  }

  function followHistory(event: PopStateEvent): void {
    nameHistoryEntry();
    apply(rules.followHistory(view.get(), { state: event.state, address: getAddress() }, modalManager.pop));
    // A page that has closed below it may have led to the first entry.
    guardOverlay();
  }

  return {
    startAddress,
    get: view.get,
    listen: view.listen,

    /** Returns what ends the connection. */
    connect(): () => void {
      // Each page remembers its place: the browser knows only that of the window. It holds for the entry at hand and for
      // those written from here on, so it comes first.
      history.scrollRestoration = "manual";
      if (!isStarted) apply(start);
      isStarted = true;
      window.addEventListener("popstate", followHistory);
      const stopListening = modalManager.listen(guardOverlay);
      // Safari passes over entries that no press has asked for, so what a press opens late would find none.
      window.addEventListener("click", guardStart, true);
      // The first drawing may have opened something already.
      guardOverlay();
      return () => {
        window.removeEventListener("popstate", followHistory);
        window.removeEventListener("click", guardStart, true);
        stopListening();
      };
    },

    push(url: string, index?: number): void {
      const { stack } = view.get();
      if (isCurrentPage(stack, url)) stack.at(-1)?.page?.ref.current?.scrollToTop("instant");
      else apply(rules.push(view.get(), url, index));
    },
    pop(count?: number): void {
      apply(rules.pop(view.get(), count));
      const { closingTo } = view.get();
      if (closingTo === undefined) return;
      // A browser that was asked for too many steps drops some, and Back must go on working.
      setTimeout(() => {
        const { closingTo: latest, closingMore: _, ...rest } = view.get();
        if (latest === closingTo) view.set(rest);
      }, LONGEST_STEP_MS);
    },
    closeAll: () => apply(rules.closeAll(view.get())),
  };
}

export type PageHistory = ReturnType<typeof createPageHistory>;
