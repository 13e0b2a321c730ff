import { useSyncExternalStore } from "react";
import { isSignerPending, listenSignerPending } from "../../services/client/signerRequests.ts";

/** Whether to say that a signer outside the page is waited for. */
export function useSignerPending(): boolean {
  return useSyncExternalStore(listenSignerPending, isSignerPending);
}
