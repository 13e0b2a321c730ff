import type { SubRequest } from "../../services/client/relayChoice.ts";
import { dedupeRelayUrls, getDefaultRelayUrls, getSearchRelayUrls } from "../../services/relays/relayUrls.ts";
import { clientService, relayInfoService } from "../../services/singletons.ts";

const MAX_RELAYS = 8;
const MAX_RELAYS_BETWEEN_TWO = 5;
const SEARCH_NIP = 50;

export interface ProfileQuestion {
  /** Whose notes are wanted. */
  pubkey: string;
  /** Only what passed between the two. */
  partnerPubkey?: string | undefined;
  search: string;
}

async function findSearchRelays(writeUrls: string[]): Promise<string[]> {
  const urls = writeUrls.slice(0, MAX_RELAYS);
  const infos = await relayInfoService.getRelayInfos(urls);
  return urls.filter((_, index) => infos[index]?.supported_nips.includes(SEARCH_NIP));
}

/**
 * Where somebody's notes are, and how to ask for them. Who has no relay list, or one that takes longer than the limit, is
 * looked for on the default relays.
 */
export async function createProfileRequests(
  question: ProfileQuestion,
  timeLimitMs?: number,
): Promise<SubRequest[]> {
  const { pubkey, partnerPubkey, search } = question;
  const findWriteRelays = async (author: string) =>
    (await clientService.fetchRelayList(author, timeLimitMs)).write;

  if (partnerPubkey) {
    const createRequest = async (author: string, other: string): Promise<SubRequest> => ({
      urls: dedupeRelayUrls(MAX_RELAYS_BETWEEN_TWO, await findWriteRelays(author), getDefaultRelayUrls()),
      filter: { authors: [author], "#p": [other] },
    });
    return Promise.all([createRequest(partnerPubkey, pubkey), createRequest(pubkey, partnerPubkey)]);
  }
  const writeUrls = await findWriteRelays(pubkey);
  if (search) {
    const urls = dedupeRelayUrls(MAX_RELAYS, await findSearchRelays(writeUrls), getSearchRelayUrls());
    return [{ urls, filter: { authors: [pubkey], search } }];
  }
  const urls = dedupeRelayUrls(MAX_RELAYS, writeUrls, getDefaultRelayUrls());
  return [{ urls, filter: { authors: [pubkey] } }];
}
