import { resolveStuff, type Stuff } from "../../services/threads/stuff.ts";
import { withTimeLimit } from "../../services/util/withTimeLimit.ts";
import { stuffStatsService } from "../stats/stuffStatsService.ts";

/** A relay that stays silent must not hold up what the user does: what others know is here by then. */
const LIMIT_MS = 2000;

/** Asks relays, unless that was done, what the user has done with it on other devices. Never fails. */
export async function learnOwnActions(stuff: Stuff, pubkey: string | null): Promise<void> {
  const { stuffKey } = resolveStuff(stuff);
  if (stuffStatsService.getStuffStats(stuffKey)?.updatedAt !== undefined) return;
  await withTimeLimit(stuffStatsService.fetchStuffStats(stuff, pubkey), LIMIT_MS).catch(() => {});
}
