import type { NostrEvent } from "nostr-tools/core";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useLookup } from "../../providers/hooks/useLookup.ts";
import { getEventKey } from "../../services/events/coordinates.ts";
import { stuffStatsService } from "../stats/stuffStatsService.ts";
import { NoteStats } from "../statsBar/NoteStats.tsx";

/** The bar under a note of a list. Its counts fill up as relays answer. */
export function ListedStats({ event }: { event: NostrEvent }) {
  const { pubkey } = useNostr();
  useLookup(
    `${pubkey} ${getEventKey(event)}`,
    () => stuffStatsService.fetchListedStats(event, pubkey),
    (hasAnswer) => hasAnswer,
  );
  return <NoteStats stuff={event} />;
}
