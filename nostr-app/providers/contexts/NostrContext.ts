import type { NostrEvent } from "nostr-tools/core";
import { createContext } from "react";
import type { TargetRelayOptions } from "../../services/client/relayChoice.ts";
import type { Signer } from "../../services/client/signer.ts";
import type { DraftEvent } from "../../services/events/draftEvent.ts";
import type { Profile } from "../../services/events/profile.ts";
import type { RelayList } from "../../services/events/relayList.ts";
import type { Account, AccountPointer } from "../../services/settings/account.ts";
import { useProvided } from "./useProvided.ts";

export interface PublishOptions extends TargetRelayOptions {
  /** Bits of work that the event's id must show. */
  minPow?: number;
}

/** The key of an account's private messages. */
export interface EncryptionKeypair {
  privkey: Uint8Array;
  pubkey: string;
}

/** What belongs to the current account; null where there is none, or none is known yet. */
export interface OwnLists {
  profile: Profile | null;
  profileEvent: NostrEvent | null;
  /** Always there once it was looked for: without a list of one's own it names the default relays. */
  relayList: RelayList | null;
  followListEvent: NostrEvent | null;
  muteListEvent: NostrEvent | null;
  bookmarkListEvent: NostrEvent | null;
  favoriteRelaysEvent: NostrEvent | null;
  userEmojiListEvent: NostrEvent | null;
  pinListEvent: NostrEvent | null;
  pinnedUsersEvent: NostrEvent | null;
  /** A relay has told which of these there are. */
  areListsKnown: boolean;
  /** None of the relays that the account writes to has answered: a list that isn't there may be there. */
  areOwnRelaysSilent: boolean;
}

/** Each takes a newly published event, stores it and shows it, unless a newer one is there. */
export interface OwnListUpdates {
  updateRelayListEvent: (event: NostrEvent) => Promise<void>;
  updateProfileEvent: (event: NostrEvent) => Promise<void>;
  updateFollowListEvent: (event: NostrEvent) => Promise<void>;
  updateMuteListEvent: (event: NostrEvent, privateTags: string[][]) => Promise<void>;
  updateBookmarkListEvent: (event: NostrEvent) => Promise<void>;
  updateFavoriteRelaysEvent: (event: NostrEvent) => Promise<void>;
  updateUserEmojiListEvent: (event: NostrEvent) => Promise<void>;
  updatePinListEvent: (event: NostrEvent) => Promise<void>;
  updatePinnedUsersEvent: (event: NostrEvent, privateTags?: string[][]) => Promise<void>;
  /** Marks all notifications of now as seen, and tells other devices unless that is skipped. */
  updateNotificationsSeenAt: (isPublishingSkipped?: boolean) => Promise<void>;
}

/** What signs does so as the account that was current when it was called, or fails. */
export interface Publishing {
  signEvent: (draft: DraftEvent) => Promise<NostrEvent>;
  /** Gives the signed event once enough relays have it. */
  publish: (draft: DraftEvent, options?: PublishOptions) => Promise<NostrEvent>;
  attemptDelete: (event: NostrEvent) => Promise<void>;
  /** The value of an HTTP Authorization header that proves who asks. */
  signHttpAuth: (url: string, method: string, content?: string) => Promise<string>;
  /** These four give an empty text when nobody is logged in: writers must stop there. */
  nip04Encrypt: (pubkey: string, plainText: string) => Promise<string>;
  nip04Decrypt: (pubkey: string, cipherText: string) => Promise<string>;
  nip44Encrypt: (pubkey: string, plainText: string) => Promise<string>;
  nip44Decrypt: (pubkey: string, cipherText: string) => Promise<string>;
  hasEncryptionKey: () => boolean;
  getEncryptionKeypair: () => EncryptionKeypair | null;
  /** Creates and announces the key for private messages when this device has none. */
  ensureEncryptionKey: () => Promise<EncryptionKeypair>;
}

/** The key of a new account. Its owner may have used it elsewhere since it was made. */
export interface NewKey {
  secretKey: Uint8Array;
  madeAtMs: number;
}

/** Each gives the public key of the account. */
export interface Logins {
  /**
   * Takes an nsec or hex key. With a password the key is stored encrypted. A new account, whose key was made at `madeAtMs`,
   * gets its first lists.
   */
  nsecLogin: (key: string, password?: string, madeAtMs?: number) => Promise<string>;
  /** Asks for the password. */
  ncryptsecLogin: (ncryptsec: string) => Promise<string>;
  nip07Login: () => Promise<string>;
  /**
   * The second address is that of the key-custody server that signs for the account, if one does. With the key of a new
   * account it gets its first lists.
   */
  bunkerLogin: (bunker: string, centralUrl?: string, newKey?: NewKey) => Promise<string>;
  /** Waits for a signer that reads the address, as a QR code for instance. */
  nostrConnectionLogin: (clientSecretKey: Uint8Array, uri: string) => Promise<string>;
  npubLogin: (npub: string) => Promise<string>;
}

export interface AccountActions extends Logins {
  /** Gives the public key, or null when the account was not switched to; without an account nobody is logged in. */
  switchAccount: (account?: AccountPointer | null) => Promise<string | null>;
  removeAccount: (account: AccountPointer) => Promise<void>;
  /** A signer for another account, which stays in the background. */
  getSignerForAccount: (account: Account) => Promise<Signer | null>;
  getActivePrivkey: () => Uint8Array | null;
  /** Opens the login dialog. */
  startLogin: () => void;
  /** Runs the action when somebody is logged in, else opens the login dialog. */
  checkLogin: <T>(action?: () => T | Promise<T>) => Promise<T | undefined>;
  /**
   * For who waits: gives a question that says later whether the account of now was current all the time. What was
   * begun for another account must end without touching this one's.
   */
  followAccount: () => () => boolean;
  /** Whoever is logged in stays it: a login that is still under way only adds its account. */
  keepAccount: () => void;
}

export interface NostrValue extends OwnLists, OwnListUpdates, Publishing, AccountActions {
  /** False until the first login or restore has ended, whatever came of it. */
  isInitialized: boolean;
  pubkey: string | null;
  account: AccountPointer | null;
  /** In the order in which they were added. */
  accounts: AccountPointer[];
  signer: Signer | null;
  /** The current account's private key as it is stored, for who wants to keep a copy. */
  nsec: string | null;
  ncryptsec: string | null;
}

export const NostrContext = createContext<NostrValue | undefined>(undefined);

/**
 * Seconds up to which notifications were seen, -1 until that is known. Apart from the rest, which nearly everything on
 * the screen reads: each way to the notifications changes it.
 */
export const NotificationsSeenAtContext = createContext(-1);

export const useNostr = () => useProvided(NostrContext, "useNostr must be used within a NostrProvider");
