import { Reaction, Repost, Zap } from "nostr-tools/kinds";
import type { ClientService } from "../../services/client/clientService.ts";
import { afterFirstNames } from "../../services/util/firstNotes.ts";
import { accountServices } from "../accountServices.ts";

const MAX_RELAYS = 4;
const MAX_EVENTS = 100;

/** Finds what the user has liked, reposted and zapped last, so that notes show it. */
export async function loadOwnReactions(
  client: Pick<ClientService, "fetchRelayList" | "query">,
  pubkey: string,
): Promise<void> {
  await afterFirstNames();
  const { write } = await client.fetchRelayList(pubkey);
  const events = await client.query(write.slice(0, MAX_RELAYS), [
    { authors: [pubkey], kinds: [Reaction, Repost], limit: MAX_EVENTS },
    { "#P": [pubkey], kinds: [Zap], limit: MAX_EVENTS },
  ]);
  accountServices.updateStuffStatsByEvents(events);
}
