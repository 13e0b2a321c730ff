import { Suspense } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { lazyPart } from "../../ui/navigation/lazyPart.tsx";
import { loadDialogCode } from "../../ui/overlays/Dialog.tsx";
import { loadDrawerCode } from "../../ui/overlays/Drawer.tsx";
import { loadDmServices } from "../startDirectMessages.ts";

// With the windows' code: one that could not be fetched would close, and that dismisses the request.
const KeySyncRequests = lazyPart(
  async () => (await import("./KeySyncRequests.tsx")).KeySyncRequests,
  async () => {
    await loadDmServices();
    await Promise.all([loadDialogCode(), loadDrawerCode()]);
  },
);

/** Appears when another device of the account asks for the key of the private messages. */
export function KeySyncRequestDialog() {
  const { account } = useNostr();
  return <Suspense>{account && <KeySyncRequests />}</Suspense>;
}
