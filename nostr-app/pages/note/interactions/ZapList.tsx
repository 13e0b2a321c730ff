/*
 * Lists the zaps of a note with their amounts and comments. The records come from `useZaps`, not
 * from the stats, which serve here only to tell whether an answer has come yet.
 */
import { Zap } from "lucide-react";
import { Content } from "../../../notes/content/Content.tsx";
import { useStuffStats } from "../../../notes/stats/useStuffStats.ts";
import { useZaps } from "../../../notes/zaps/useZaps.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { formatAmount } from "../../../services/lightning/formatAmount.ts";
import { toNote, toProfile } from "../../../services/links.ts";
import { InteractionList, InteractionRow } from "./InteractionList.tsx";

/** Who has given money for a note, the largest sum first. */
export function ZapList({ stuffKey }: { stuffKey: string }) {
  const t = useMessages();
  const stats = useStuffStats(stuffKey);
  // This is an array from the start, never undefined. Whether an empty one means "No zaps yet" or
  // a placeholder is thus decided by `stats.updatedAt` alone.
  const zaps = useZaps(stuffKey);
  return (
    <InteractionList
      stats={stats}
      items={zaps}
      getKey={({ pr }) => pr}
      endText={t("No more zaps")}
      emptyText={t("No zaps yet")}
      row={({ pubkey, amount, comment, created_at, eventId }) => (
        <InteractionRow
          sign={
            <span className="interaction-sign interaction-zap">
              <Zap aria-hidden />
              {formatAmount(amount)}
            </span>
          }
          pubkey={pubkey}
          timestamp={created_at}
          to={eventId ? toNote(eventId) : toProfile(pubkey)}
        >
          {comment && <Content content={comment} className="interaction-comment" />}
        </InteractionRow>
      )}
    />
  );
}
