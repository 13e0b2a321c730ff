import { Metadata } from "nostr-tools/kinds";
import type { ClientService } from "../client/clientService.ts";
import { type Profile, parseProfile } from "../events/profile.ts";
import { withTimeLimit } from "../util/withTimeLimit.ts";

export type ProfileSource = Pick<ClientService, "fetchProfile" | "findReplaceableEvent">;

/** So long money waits for the newest profile; then the stored one counts. */
const TIME_LIMIT_MS = 3000;

/** For where somebody's money goes now: a stored profile may still name a wallet that they have left. */
export async function fetchNewestProfile(client: ProfileSource, pubkey: string): Promise<Profile | null> {
  const asking = client.findReplaceableEvent(pubkey, Metadata, true);
  const event = await withTimeLimit(asking, TIME_LIMIT_MS).catch(() => null);
  return event ? parseProfile(event) : client.fetchProfile(pubkey);
}
