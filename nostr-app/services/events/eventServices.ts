import type { NostrEvent } from "nostr-tools/core";
import type { EmojiInfo } from "./emojis.ts";
import type { RelayList } from "./relayList.ts";

/** What the functions on events ask of services that are made after them. */
export interface EventServices {
  /** Relays on which the client saw an event, without those of a local network. */
  getEventHints: (eventId: string) => string[];
  getReplaeableEventFromCache: (coordinate: string) => NostrEvent | undefined;
  fetchEvent: (id: string) => Promise<NostrEvent | undefined>;
  fetchRelayList: (pubkey: string) => Promise<RelayList>;
  /** The `imeta` tag of a file that this client has uploaded. */
  getImetaTagByUrl: (url: string) => string[] | undefined;
  /** An address of the same picture that is known to work. */
  peekValidUrl: (url: string, authorPubkey: string) => string;
  /** Whether the money that a zap receipt speaks of was paid. */
  validateZapReceipt: (receipt: NostrEvent) => Promise<boolean>;
  /** A custom emoji by the id that stands for it in the editor. */
  getEmojiById: (id: string) => EmojiInfo | undefined;
}

/** Until a service is there, nothing is known. */
export const eventServices: EventServices = {
  getEventHints: () => [],
  getReplaeableEventFromCache: () => undefined,
  fetchEvent: async () => undefined,
  fetchRelayList: async () => ({ write: [], read: [], originalRelays: [] }),
  getImetaTagByUrl: () => undefined,
  peekValidUrl: (url) => url,
  validateZapReceipt: async () => false,
  getEmojiById: () => undefined,
};

/** Each service hands in its own functions when it is made. */
export function provideEventServices(services: Partial<EventServices>): void {
  Object.assign(eventServices, services);
}
