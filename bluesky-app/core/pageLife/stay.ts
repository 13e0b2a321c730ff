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
    // The client itself sends such an event to learn whether the page may be left.
    if (!event.isTrusted) return;
    setTimeout(() => {
      if (event.defaultPrevented && !signal.aborted) goOn();
    }, STAY_AFTER_MS);
  };
  window.addEventListener("pageshow", onPageShow, { signal });
  window.addEventListener("beforeunload", onBeforeUnload, { signal });
  return () => listeners.abort();
}
