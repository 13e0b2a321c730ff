/*
 * Counts the likes or reposts of a thing without those of muted people and of people under the
 * minimum trust score. Mutes are taken out at once from the statistics in memory. Scores have to
 * be waited for, so they go through a lookup, and the count is 0 until its first answer.
 */
import { useMemo } from "react";
import { useMuteList } from "../../providers/contexts/MuteListContext.ts";
import { useUserTrust } from "../../providers/contexts/UserTrustContext.ts";
import { useLookup } from "../../providers/hooks/useLookup.ts";
import { TrustScoreFilterId } from "../../services/constants/policies.ts";
import { useStuffStats } from "./useStuffStats.ts";

function useTrustedCount(stuffKey: string, field: "likes" | "reposts"): number {
  const stats = useStuffStats(stuffKey);
  const { getMinTrustScore, meetsMinTrustScore } = useUserTrust();
  const { mutePubkeySet } = useMuteList();
  const minScore = getMinTrustScore(TrustScoreFilterId.INTERACTIONS);
  // The list grows in place, so only the record tells that there is somebody new.
  const entries = useMemo(
    () => stats?.[field]?.filter(({ pubkey }) => !mutePubkeySet.has(pubkey)) ?? [],
    [stats, field, mutePubkeySet],
  );
  // With five likes, one of them from a muted person, and a minimum of 0, the count is 4 and no
  // score is asked for.
  const isCertain = minScore <= 0 || entries.length === 0;
  const question = useMemo(
    () => (isCertain ? undefined : { stuffKey, entries, minScore, meetsMinTrustScore }),
    [isCertain, stuffKey, entries, minScore, meetsMinTrustScore],
  );
  const { latest } = useLookup(question, async ({ entries }) => {
    const trusted = await Promise.all(entries.map(({ pubkey }) => meetsMinTrustScore(pubkey, minScore)));
    return trusted.filter(Boolean).length;
  });
  if (isCertain) return entries.length;
  // The latest answer can belong to an earlier question. For the same thing it stays on show
  // meanwhile; for another thing it would be a wrong number.
  return latest?.key.stuffKey === stuffKey ? (latest.value ?? 0) : 0;
}

/** How many reactions came from people whom the reader wants to hear. */
export const useTrustedLikeCount = (stuffKey: string) => useTrustedCount(stuffKey, "likes");

/** The same of reposts. */
export const useTrustedRepostCount = (stuffKey: string) => useTrustedCount(stuffKey, "reposts");
