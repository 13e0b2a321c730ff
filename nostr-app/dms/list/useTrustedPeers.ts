import { useEffect, useMemo, useState } from "react";
import { useUserTrust } from "../../providers/contexts/UserTrustContext.ts";
import type { DmConversation } from "../../services/database/records.ts";

/** The people who pass the threshold; none when everybody does. */
export function useTrustedPeers(conversations: DmConversation[], threshold: number): Set<string> | null {
  const { meetsMinTrustScore } = useUserTrust();
  const [trusted, setTrusted] = useState<Set<string> | null>(null);
  // The same text for the same people, whatever else has changed in their conversations.
  const peers = useMemo(
    () => [...new Set(conversations.map(({ pubkey }) => pubkey))].sort().join(" "),
    [conversations],
  );

  useEffect(() => {
    if (threshold <= 0) {
      setTrusted(null);
      return;
    }
    let isCurrent = true;
    async function evaluate() {
      const pubkeys = peers ? peers.split(" ") : [];
      const verdicts = await Promise.all(
        pubkeys.map((pubkey) => meetsMinTrustScore(pubkey, threshold).catch(() => false)),
      );
      if (isCurrent) setTrusted(new Set(pubkeys.filter((_, position) => verdicts[position])));
    }
    void evaluate();
    return () => {
      isCurrent = false;
    };
  }, [peers, threshold, meetsMinTrustScore]);

  return trusted;
}
