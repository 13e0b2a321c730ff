import { fireAndForget } from "../util/fireAndForget.ts";

export interface NetworkWatcher {
  setNetworkOnline(isOnline: boolean): unknown;
  checkRelays(): unknown;
}

/** Tells the pool when the network goes and comes, and has it look at its relays when somebody returns to the page. */
export function watchNetworkState(pool: NetworkWatcher): void {
  if (typeof navigator !== "undefined" && typeof navigator.onLine === "boolean" && "window" in globalThis) {
    fireAndForget(() => pool.setNetworkOnline(navigator.onLine));
    window.addEventListener("online", () =>
      fireAndForget(async () => {
        await pool.setNetworkOnline(true);
        await pool.checkRelays();
      }),
    );
    window.addEventListener("offline", () => fireAndForget(() => pool.setNetworkOnline(false)));
  }
  if (typeof document === "undefined") return;
  document.addEventListener("visibilitychange", () => {
    if (document.visibilityState === "visible") fireAndForget(() => pool.checkRelays());
  });
}
