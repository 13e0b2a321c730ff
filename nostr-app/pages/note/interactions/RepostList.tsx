/*
 * Lists those who have reposted a note, in the same way as the reactions: stats first, then the
 * mute and trust checks, then the rows. A press opens the profile of the person, not the repost.
 */
import { Repeat2 } from "lucide-react";
import { useCallback } from "react";
import type { StuffRepost } from "../../../notes/stats/stuffStats.ts";
import { useStuffStats } from "../../../notes/stats/useStuffStats.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { toProfile } from "../../../services/links.ts";
import { InteractionList, InteractionRow } from "./InteractionList.tsx";
import { useTrustedRecords } from "./useTrustedRecords.ts";

const NO_REPOSTS: StuffRepost[] = [];

/** Who has passed a note on. */
export function RepostList({ stuffKey }: { stuffKey: string }) {
  const t = useMessages();
  const stats = useStuffStats(stuffKey);
  // Depends on the whole `stats` object, so new stats give a new function and with it a new check.
  // Without stats it reads the shared empty array.
  const reposts = useTrustedRecords(useCallback(() => stats?.reposts ?? NO_REPOSTS, [stats]));
  return (
    <InteractionList
      stats={stats}
      items={reposts}
      getKey={({ id }) => id}
      endText={t("No more reposts")}
      emptyText={t("No reposts yet")}
      row={({ pubkey, created_at }) => (
        <InteractionRow
          sign={<Repeat2 className="interaction-repost" aria-hidden />}
          pubkey={pubkey}
          timestamp={created_at}
          to={toProfile(pubkey)}
        />
      )}
    />
  );
}
