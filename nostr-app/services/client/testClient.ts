import type { EventTemplate, NostrEvent } from "nostr-tools/core";
import { finalizeEvent, generateSecretKey, getPublicKey } from "nostr-tools/pure";
import { vi } from "vitest";
import { createIndexedDbService } from "../database/indexedDbService.ts";
import { createRelayInfoService } from "../relays/relayInfoService.ts";
import { createRelayLimits } from "../relays/relayLimits.ts";
import { RelayPool } from "../relays/relayPool.ts";
import { localStorageService } from "../settings/localStorageService.ts";
import { createClientService } from "./clientService.ts";

/** Somebody with a key of his own. */
export function createPerson() {
  const secretKey = generateSecretKey();
  const sign = (event: Partial<EventTemplate>): NostrEvent => {
    const draft = { kind: 1, content: "", tags: [], created_at: Math.floor(Date.now() / 1000), ...event };
    // Without the library's mark that says that the event was checked.
    return JSON.parse(JSON.stringify(finalizeEvent(draft, secretKey)));
  };
  return {
    pubkey: getPublicKey(secretKey),
    sign,
    signer: { signEvent: vi.fn(async (draft: EventTemplate) => sign(draft)) },
  };
}

/** A client with a database of its own, for which these are the default relays. */
export function createTestClient(relays: { url: string }[]) {
  vi.spyOn(localStorageService, "getDefaultRelayUrls").mockReturnValue(relays.map(({ url }) => url));
  const database = createIndexedDbService({ name: `client-${crypto.randomUUID()}` });
  const pool = new RelayPool({ limits: createRelayLimits(createRelayInfoService(database)) });
  const settings = {
    getAllowInsecureConnection: () => true,
    getFilterOutOnionRelays: () => true,
    isNewAccount: () => false,
  };
  return { client: createClientService({ pool, database, settings }), database, pool };
}
