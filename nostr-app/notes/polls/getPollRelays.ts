import type { PollMetadata } from "../../services/events/polls.ts";
import { clientService } from "../../services/singletons.ts";

const MAX_RELAYS = 4;

/** Where the votes of a poll are: on the relays that it names, else where its author reads. */
export async function getPollRelays(
  authorPubkey: string,
  { relayUrls }: Pick<PollMetadata, "relayUrls">,
): Promise<string[]> {
  if (relayUrls.length > 0) return relayUrls.slice(0, MAX_RELAYS);
  const { read } = await clientService.fetchRelayList(authorPubkey);
  return read.slice(0, MAX_RELAYS);
}
