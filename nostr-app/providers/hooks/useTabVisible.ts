import { useSyncExternalStore } from "react";

function listenVisibility(listener: () => void): () => void {
  document.addEventListener("visibilitychange", listener);
  return () => document.removeEventListener("visibilitychange", listener);
}

/** Whether the user can see the client: who works in another tab has not read what comes meanwhile. */
export const useTabVisible = (): boolean => useSyncExternalStore(listenVisibility, () => !document.hidden);
