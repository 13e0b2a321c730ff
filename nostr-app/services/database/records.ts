import type { NostrEvent, UnsignedEvent } from "nostr-tools/core";

/** A looked-up thing; null stands for one that is known to be missing. */
export interface CachedValueRecord<T> {
  key: string;
  value: T | null;
  /** Milliseconds. */
  addedAt: number;
}

export interface EventRecord {
  event: NostrEvent;
  /** Where it was seen. */
  relays: string[];
}

/** An event without a signature, as it travels inside a sealed message. */
export type Rumor = UnsignedEvent & { id: string };

export interface DmMessage {
  id: string;
  /** Both public keys, sorted and joined by ":". */
  participantsKey: string;
  senderPubkey: string;
  content: string;
  /** Seconds, with a fraction when the sender gave one. */
  createdAt: number;
  originalEvent: NostrEvent | Rumor;
  decryptedRumor: Rumor;
  /** Only false says that the sender is not proven. */
  verified?: boolean;
  sendState?: "sending" | "failed";
  replyTo?: { id: string; content: string; senderPubkey: string; tags: string[][] };
}

export interface DmConversation {
  /** The account's public key, ":" and the other one's. */
  key: string;
  pubkey: string;
  /** Seconds; 0 without a message. */
  lastMessageAt: number;
  lastMessageRumor?: Rumor;
  unreadCount: number;
  hasReplied: boolean;
  encryptionPubkey?: string;
  deleted: boolean;
  /** Seconds. What was sent until then stays hidden. */
  deletedAt?: number;
}

export interface GifRecord {
  id: string;
  url: string;
  width: number;
  height: number;
  description: string;
  /** Milliseconds. */
  addedAt: number;
}

/** An entry of the queue of posts, with what every status has. */
export interface PostDraft {
  id: string;
  pubkey: string;
  status: "draft" | "pending" | "failed";
  /** Milliseconds, as is `updatedAt`. */
  createdAt: number;
  updatedAt: number;
}

/** What a relay says about itself; `url` is the address as it was asked for. */
export interface RelayInfoRecord {
  url: string;
  shortUrl: string;
  supported_nips: number[];
  name?: string;
  description?: string;
  icon?: string;
  pubkey?: string;
  software?: string;
  version?: string;
  tags?: string[];
  [member: string]: unknown;
}

/** Relays with those of a person's followings who favour them, the most favoured first. */
export type FavoriteRelays = [relayUrl: string, pubkeys: string[]][];
