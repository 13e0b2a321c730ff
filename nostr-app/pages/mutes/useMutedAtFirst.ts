import { useState } from "react";
import { useMuteList } from "../../providers/contexts/MuteListContext.ts";
import { useNostr } from "../../providers/contexts/NostrContext.ts";

/** The account's muted people as they were when its list could first be read; none before. */
export function useMutedAtFirst(): string[] | undefined {
  const { pubkey } = useNostr();
  const { listPubkey, getMutePubkeys } = useMuteList();
  const [taken, setTaken] = useState<{ owner: string; pubkeys: string[] }>();
  const known = taken?.owner === pubkey ? taken.pubkeys : undefined;
  if (pubkey && listPubkey === pubkey) {
    const pubkeys = getMutePubkeys();
    // An empty list may only have been one that no relay could give yet.
    if (!known || (known.length === 0 && pubkeys.length > 0)) setTaken({ owner: pubkey, pubkeys });
  }
  return known;
}
