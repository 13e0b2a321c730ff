import { fireAndForget } from "../util/fireAndForget.ts";

export interface NetworkWatcher {
  setNetworkOnline(isOnline: boolean): unknown;
  checkRelays(): unknown;
}

/**
 * Tells the pool when the network goes and comes, and has it look at its relays when somebody returns to the page; for
 * as long as the page lives, unless `signal` ends it.
 */
export function watchNetworkState(pool: NetworkWatcher, signal?: AbortSignal): void {
  const options = signal && { signal };
  if (typeof navigator !== "undefined" && typeof navigator.onLine === "boolean" && "window" in globalThis) {
    fireAndForget(() => pool.setNetworkOnline(navigator.onLine));
    const handleOnline = async () => {
      await pool.setNetworkOnline(true);
      await pool.checkRelays();
    };
    window.addEventListener("online", () => fireAndForget(handleOnline), options);
    window.addEventListener("offline", () => fireAndForget(() => pool.setNetworkOnline(false)), options);
  }
  if (typeof document === "undefined") return;
  const handleVisibility = () => {
    if (document.visibilityState === "visible") fireAndForget(() => pool.checkRelays());
  };
  document.addEventListener("visibilitychange", handleVisibility, options);
}
