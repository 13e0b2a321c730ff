import { useState } from "react";
import { useMuteList } from "../../providers/contexts/MuteListContext.ts";
import { useNostr } from "../../providers/contexts/NostrContext.ts";

/** The account's muted people as they were when its list could first be read; none before. */
export function useMutedAtFirst(): string[] | undefined {
  const { pubkey } = useNostr();
  const { listPubkey, getMutePubkeys } = useMuteList();
  const [taken, setTaken] = useState<{ owner: string; pubkeys: string[] }>();
  if (pubkey && listPubkey === pubkey && taken?.owner !== pubkey)
    setTaken({ owner: pubkey, pubkeys: getMutePubkeys() });
  return taken && taken.owner === pubkey ? taken.pubkeys : undefined;
}
