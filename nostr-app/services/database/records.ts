import type { NostrEvent, UnsignedEvent } from "nostr-tools/core";
import type { EmojiInfo } from "../events/emojis.ts";
import type { PollCreateData } from "../events/noteDrafts.ts";
import type { AccountPointer } from "../settings/account.ts";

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

/** A private message as it goes to the relays, in all its forms. */
export interface WrappedMessage {
  recipientGiftWraps: NostrEvent[];
  selfGiftWraps: NostrEvent[];
  madeAtMs: number;
}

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
  /**
   * Of one that may not be out yet, to the recipient or to the account's own relays. Whichever page sends it again sends
   * the same.
   */
  wrapped?: WrappedMessage;
  /** Of the newest message that its writer could have read. Without it that is all until its own time. Seconds. */
  readUntil?: number;
  replyTo?: { id: string; content: string; senderPubkey: string; tags: string[][] };
}

export interface DmConversation {
  /** The account's public key, ":" and the other one's. */
  key: string;
  pubkey: string;
  /** Seconds; 0 without a message. */
  lastMessageAt: number;
  lastMessageRumor?: Rumor;
  /** It is not proven that its sender is who it says. */
  isLastUnproven?: boolean;
  unreadCount: number;
  hasReplied: boolean;
  encryptionPubkey?: string;
  /** Seconds, of the message that told that key. */
  encryptionPubkeyAt?: number;
  deleted: boolean;
  /** Seconds. What was sent until then stays hidden. */
  deletedAt?: number;
  /** What was deleted with a later date. */
  deletedIds?: string[];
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

/** Where a post is sent: relays that the client picks, one relay, or a set with the relays it had when it was chosen. */
export type PostTargetItem =
  | { type: "optimalRelays" }
  | { type: "relay"; url: string }
  | { type: "relaySet"; id: string; urls: string[] };

interface PostEntry {
  /** Stays the same from the first word to the last relay. */
  id: string;
  /** Of the account in whose box it lies, also when another key signs. */
  pubkey: string;
  /** Milliseconds, as is `updatedAt`. */
  createdAt: number;
  updatedAt: number;
  /** What the post answers: an event, or the id of something outside the network. */
  parentEvent?: NostrEvent | undefined;
  parentEventCoordinate?: string | undefined;
  highlightedText?: string | undefined;
}

/** A post that is still being written, with all that the composer needs to go on. */
export interface WrittenDraft extends PostEntry {
  status: "draft";
  /** The editor's document. */
  editorJson?: object | undefined;
  text: string;
  mentions: string[];
  isNsfw: boolean;
  addClientTag: boolean;
  isProtectedEvent: boolean;
  isPoll: boolean;
  pollCreateData: PollCreateData;
  /** The key that signs is made anew each time, and never stored. */
  isAnonymous: boolean;
  /** The account chosen to post as. */
  postAsAccount?: AccountPointer | undefined;
  additionalRelayUrls: string[];
  postTargetItems: PostTargetItem[];
  minPow: number;
  defaultContent?: string | undefined;
  openFrom?: string[] | undefined;
  /** By the address of the file. */
  imetaTags: Record<string, string[]>;
  /** The public keys under which the files were uploaded, by their addresses. */
  uploaders?: Record<string, string> | undefined;
  /** By the id that stands for the emoji in the text. */
  customEmojis: Record<string, EmojiInfo>;
  previewEvent?: NostrEvent | undefined;
}

/** A signed post on its way. However often it is sent, it is this one event. */
export interface SignedPost extends PostEntry {
  status: "pending" | "failed";
  signedEvent: NostrEvent;
  targetRelays: string[];
  /** Why it failed, a line for each reason. */
  error?: string | undefined;
  failedAt?: number | undefined;
  /** The user has closed what says so. */
  isFailureKnown?: boolean | undefined;
  /** A relay may have it all the same: its answer got lost, or too few others took it. */
  mayBeOut?: boolean | undefined;
}

/** An entry of the queue of posts that no relay has yet. */
export type PostDraft = WrittenDraft | SignedPost;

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
