/*
 * Lists the reactions to something, each with its emoji, and opens the reaction itself on a press.
 * The likes come from the stats, pass through the mute and trust checks, and reach the list as
 * undefined until those checks have ended.
 */
import { useCallback } from "react";
import type { StuffLike } from "../../../notes/stats/stuffStats.ts";
import { useStuffStats } from "../../../notes/stats/useStuffStats.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { toNote } from "../../../services/links.ts";
import { Emoji } from "../../../ui/emoji/Emoji.tsx";
import { InteractionList, InteractionRow } from "./InteractionList.tsx";
import { useTrustedRecords } from "./useTrustedRecords.ts";

const NO_LIKES: StuffLike[] = [];

/** Who has reacted to something, and how. */
export function ReactionList({ stuffKey }: { stuffKey: string }) {
  const t = useMessages();
  const stats = useStuffStats(stuffKey);
  // `read` has to stay the same function while the stats do: an inline arrow would start the trust
  // checks again at each render.
  const likes = useTrustedRecords(useCallback(() => stats?.likes ?? NO_LIKES, [stats]));
  return (
    <InteractionList
      stats={stats}
      items={likes}
      getKey={({ id }) => id}
      endText={t("No more reactions")}
      emptyText={t("No reactions yet")}
      row={({ emoji, pubkey, created_at, eventId }) => (
        <InteractionRow
          sign={<Emoji emoji={emoji} clickable />}
          pubkey={pubkey}
          timestamp={created_at}
          to={toNote(eventId)}
        />
      )}
    />
  );
}
