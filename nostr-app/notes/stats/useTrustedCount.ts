import { useMemo } from "react";
import { useUserTrust } from "../../providers/contexts/UserTrustContext.ts";
import { useLookup } from "../../providers/hooks/useLookup.ts";
import { TrustScoreFilterId } from "../../services/constants/policies.ts";
import { useStuffStats } from "./useStuffStats.ts";

function useTrustedCount(stuffKey: string, field: "likes" | "reposts"): number {
  const stats = useStuffStats(stuffKey);
  const { getMinTrustScore, meetsMinTrustScore } = useUserTrust();
  const minScore = getMinTrustScore(TrustScoreFilterId.INTERACTIONS);
  // The list grows in place, so only the record tells that there is somebody new.
  const question = useMemo(
    () =>
      minScore > 0 && stats?.[field]
        ? { stuffKey, entries: stats[field], minScore, meetsMinTrustScore }
        : undefined,
    [stuffKey, stats, field, minScore, meetsMinTrustScore],
  );
  const { latest } = useLookup(question, async ({ entries }) => {
    const trusted = await Promise.all(entries.map(({ pubkey }) => meetsMinTrustScore(pubkey, minScore)));
    return trusted.filter(Boolean).length;
  });
  if (minScore <= 0) return stats?.[field]?.length ?? 0;
  return latest?.key.stuffKey === stuffKey ? (latest.value ?? 0) : 0;
}

/** How many reactions came from people whom the reader wants to hear. */
export const useTrustedLikeCount = (stuffKey: string) => useTrustedCount(stuffKey, "likes");

/** The same of reposts. */
export const useTrustedRepostCount = (stuffKey: string) => useTrustedCount(stuffKey, "reposts");
