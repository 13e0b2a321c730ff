import { useMemo } from "react";
import { useMuteList } from "../../providers/contexts/MuteListContext.ts";
import type { StuffZap } from "../stats/stuffStats.ts";
import { useStuffStats } from "../stats/useStuffStats.ts";

/** The zaps of something, the largest first. They carry words, and those of muted people are left out. */
export function useZaps(stuffKey: string): StuffZap[] {
  const stats = useStuffStats(stuffKey);
  const { mutePubkeySet } = useMuteList();
  return useMemo(() => {
    const heard = stats?.zaps?.filter(({ pubkey }) => !mutePubkeySet.has(pubkey)) ?? [];
    return heard.sort((a, b) => b.amount - a.amount);
  }, [stats, mutePubkeySet]);
}
