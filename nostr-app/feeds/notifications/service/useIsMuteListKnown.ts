import { useEffect, useState } from "react";
import { useMuteList } from "../../../providers/contexts/MuteListContext.ts";
import { useNostr } from "../../../providers/contexts/NostrContext.ts";

/** A signer that doesn't answer must not keep the user from reading. */
const PATIENCE_MS = 10_000;

/** Whether it is known whom the current account has muted, so that none of them shows up for a moment. */
export function useIsMuteListKnown(patienceMs = PATIENCE_MS): boolean {
  const { pubkey, muteListEvent, profileEvent, followListEvent } = useNostr();
  const { listPubkey } = useMuteList();
  const [latePubkey, setLatePubkey] = useState<string | null>(null);
  useEffect(() => {
    const timer = setTimeout(() => setLatePubkey(pubkey), patienceMs);
    return () => clearTimeout(timer);
  }, [pubkey, patienceMs]);
  // The stored lists show together: without one of muted people among them there was none on the last visit.
  const hasNoList = !muteListEvent && Boolean(profileEvent ?? followListEvent);
  return pubkey !== null && (listPubkey === pubkey || hasNoList || latePubkey === pubkey);
}
