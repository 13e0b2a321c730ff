import type { NostrEvent } from "nostr-tools/core";
import type { EncryptionKeypair } from "../providers/contexts/NostrContext.ts";
import type { Signer } from "../services/client/signer.ts";
import { emojiService, wallet } from "../services/singletons.ts";

/** What the account provider asks of services that are made above it. */
export interface AccountServices {
  /** Takes the user's own reactions, reposts and zaps, so that notes show them. */
  updateStuffStatsByEvents: (events: NostrEvent[]) => void;
  /** Custom emoji of the user's list; without a list there are none. */
  initEmojis: (userEmojiListEvent: NostrEvent | null) => void;
  disconnectWallet: () => Promise<void>;
  startDirectMessages: (pubkey: string, keypair: EncryptionKeypair) => Promise<void>;
  stopDirectMessages: () => void;
  /** Creates, stores and announces the key for private messages; gives the stored one when there is one. */
  initializeEncryption: (signer: Signer, pubkey: string) => Promise<EncryptionKeypair>;
}

/** Until a service of the layers above is there, nothing happens. */
export const accountServices: AccountServices = {
  updateStuffStatsByEvents: () => {},
  initEmojis: emojiService.init,
  disconnectWallet: wallet.disconnect,
  startDirectMessages: async () => {},
  stopDirectMessages: () => {},
  initializeEncryption: () => Promise.reject(new Error("Private messages are not available")),
};

/** Each service hands in its own functions when it is made. */
export function provideAccountServices(services: Partial<AccountServices>): void {
  Object.assign(accountServices, services);
}
