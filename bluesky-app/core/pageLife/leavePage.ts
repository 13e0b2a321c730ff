import { leaveUncounted } from "./distressReloads.ts";
import { afterLockedWork } from "./tabLock.ts";

/** Never completes, so that nothing of the page that is being left goes on. */
function leave(go: () => void): Promise<never> {
  afterLockedWork(() => {
    leaveUncounted();
    go();
  });
  return new Promise(() => {});
}

export const leaveTo = (url: string): Promise<never> =>
  leave(() => {
    window.location.href = url;
  });
export const reloadPage = (): Promise<never> => leave(() => window.location.reload());
/** For a page that has nothing (more) to show: "Back" leads to the one before it, not here again. */
export const redirectTo = (url: string): Promise<never> => leave(() => window.location.replace(url));

/** The same from within work under a lock, which would wait for its own end. */
export function redirectAtOnce(url: string): Promise<never> {
  leaveUncounted();
  window.location.replace(url);
  return new Promise(() => {});
}

/** A page that is really left has ended by then, as a rule. */
const STAY_AFTER_MS = 3000;

/**
 * Runs `goOn` when a page that was to be left is still there: the browser has kept it for the way back, or asked
 * because of something unsent, and the user has stayed. What waited for the page to go must not hold anybody. Returns
 * what ends it.
 */
export function onStay(goOn: () => void): () => void {
  const listeners = new AbortController();
  const { signal } = listeners;
  const onPageShow = ({ persisted }: PageTransitionEvent) => {
    if (persisted) goOn();
  };
  const onBeforeUnload = (event: Event) => {
    setTimeout(() => {
      if (event.defaultPrevented && !signal.aborted) goOn();
    }, STAY_AFTER_MS);
  };
  window.addEventListener("pageshow", onPageShow, { signal });
  window.addEventListener("beforeunload", onBeforeUnload, { signal });
  return () => listeners.abort();
}
