import { Suspense } from "react";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { lazyPart } from "../lazyPart.tsx";

const KeySyncRequests = lazyPart(async () => (await import("./KeySyncRequests.tsx")).KeySyncRequests);

/** Appears when another device of the account asks for the key of the private messages. */
export function KeySyncRequestDialog() {
  const { account } = useNostr();
  return <Suspense>{account && <KeySyncRequests />}</Suspense>;
}
