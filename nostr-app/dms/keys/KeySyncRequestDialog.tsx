import { Suspense } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { lazyPart } from "../../ui/navigation/lazyPart.tsx";
import { loadDmServices } from "../startDirectMessages.ts";

const KeySyncRequests = lazyPart(
  async () => (await import("./KeySyncRequests.tsx")).KeySyncRequests,
  loadDmServices,
);

/** Appears when another device of the account asks for the key of the private messages. */
export function KeySyncRequestDialog() {
  const { account } = useNostr();
  return <Suspense>{account && <KeySyncRequests />}</Suspense>;
}
