import { resolveStuff, type Stuff } from "../../services/threads/stuff.ts";
import { withTimeLimit } from "../../services/util/withTimeLimit.ts";
import { stuffStatsService } from "../stats/stuffStatsService.ts";

/** A relay that stays silent must not hold up what the user does: what others know is here by then. */
const LIMIT_MS = 2000;
/** So long somebody who reads here has hardly been at another device, and the answer needn't wait for relays. */
const FRESH_FOR_SECONDS = 5 * 60;

/** Asks relays, unless that was done lately, what the user has done with it on other devices. Never fails. */
export async function learnOwnActions(stuff: Stuff, pubkey: string | null): Promise<void> {
  const { stuffKey } = resolveStuff(stuff);
  const updatedAt = stuffStatsService.getStuffStats(stuffKey)?.updatedAt ?? 0;
  if (Math.abs(Date.now() / 1000 - updatedAt) < FRESH_FOR_SECONDS) return;
  await withTimeLimit(stuffStatsService.fetchStuffStats(stuff, pubkey), LIMIT_MS).catch(() => {});
}
