/*
 * Tells bars and buttons whether the user is reading on far down a page. While its page is active,
 * the provider folds each scroll position into a store of its own, and the hooks below read a yes
 * or no from it.
 */
import { createContext, type ReactNode, useContext, useEffect, useState, useSyncExternalStore } from "react";
import { createStore, type Store } from "../../services/util/store.ts";
import { getScrollEvents, getScroller, type ScrollAreaRef } from "./pageScroll.ts";

const DEEP_PX = 800;
/** Smaller steps are a finger that rests. */
const STEP_PX = 20;

export interface DeepBrowsing {
  /** The user reads on far down in a list: bars make room. */
  deepBrowsing: boolean;
  lastScrollTop: number;
}

export const DeepBrowsingContext = createContext<Store<DeepBrowsing> | undefined>(undefined);

/**
 * A step of more than 20 px decides by its direction, a smaller one keeps the earlier answer, and
 * at 800 px or less the answer is no. From 790 to 820 gives yes; from 900 back to 885 keeps it;
 * from 900 to 870 ends it. Small steps don't add up, since each is measured from the position just
 * before.
 */
export function followScroll({ deepBrowsing, lastScrollTop }: DeepBrowsing, scrollTop: number): DeepBrowsing {
  const step = scrollTop - lastScrollTop;
  const isDeep = Math.abs(step) > STEP_PX ? step > 0 : deepBrowsing;
  return { deepBrowsing: scrollTop > DEEP_PX && isDeep, lastScrollTop: scrollTop };
}

interface DeepBrowsingProviderProps {
  children: ReactNode;
  active: boolean;
  /** Without one the window scrolls. */
  scrollAreaRef?: ScrollAreaRef;
}

export function DeepBrowsingProvider({ children, active, scrollAreaRef }: DeepBrowsingProviderProps) {
  const [store] = useState(() => createStore<DeepBrowsing>({ deepBrowsing: false, lastScrollTop: 0 }));
  useEffect(() => {
    if (!active) return;
    const scroller = getScroller(scrollAreaRef);
    // Starts from the present position, or the first scroll event would be measured from an
    // outdated one.
    store.set({ lastScrollTop: scroller.scrollTop });
    const handleScroll = () => store.set(followScroll(store.get(), scroller.scrollTop));
    const events = getScrollEvents(scrollAreaRef);
    events.addEventListener("scroll", handleScroll, { passive: true });
    return () => events.removeEventListener("scroll", handleScroll);
  }, [active, scrollAreaRef, store]);
  return <DeepBrowsingContext value={store}>{children}</DeepBrowsingContext>;
}

/** Draws anew only when the answer changes, not with every pixel. */
function useScrolling(read: (state: DeepBrowsing) => boolean): boolean {
  const store = useContext(DeepBrowsingContext);
  if (!store) throw new Error("useDeepBrowsing must be used within a DeepBrowsingProvider");
  return useSyncExternalStore(store.listen, () => read(store.get()));
}

export const useDeepBrowsing = () => ({ deepBrowsing: useScrolling((state) => state.deepBrowsing) });

/** Far from the top, and on the way back. */
export const useWantsTop = () =>
  useScrolling(({ deepBrowsing, lastScrollTop }) => !deepBrowsing && lastScrollTop > DEEP_PX);
