import type { NostrEvent } from "nostr-tools/core";
import type { ClientService } from "../services/client/clientService.ts";
import type { Signer } from "../services/client/signer.ts";
import type { IndexedDbService } from "../services/database/indexedDbService.ts";
import type { AccountPointer } from "../services/settings/account.ts";
import type { LocalStorageService } from "../services/settings/localStorageService.ts";
import { accountServices } from "./accountServices.ts";
import { readEncryptionKeypair } from "./encryptionKeypair.ts";
import { createFirstLists } from "./lists/firstLists.ts";
import { createOwnLists, type OwnListsDeps } from "./lists/ownLists.ts";
import { loadOwnReactions } from "./lists/ownReactions.ts";
import { createNotificationsSeen } from "./publishing/notificationsSeen.ts";
import { createPublishing } from "./publishing/publishing.ts";
import { createAccountSession } from "./session/accountSession.ts";

export interface AccountsDeps extends Pick<OwnListsDeps, "channel"> {
  client: ClientService;
  database: IndexedDbService;
  storage: LocalStorageService;
}

export type Accounts = ReturnType<typeof createAccounts>;

/** Whom one is, and what one has and says as that account. */
export function createAccounts({ client, database, storage, channel }: AccountsDeps) {
  let addDeletedEvent: (event: NostrEvent) => void = () => {};
  const lists = createOwnLists({ client, database, storage, channel });
  /** The layers above hand in their services with the page, which a slow line can bring long after the first login. */
  let areServicesThere = false;

  function startServices(pubkey: string): void {
    loadOwnReactions(client, pubkey).catch((error: unknown) =>
      console.warn("[accounts] own reactions could not be loaded:", error),
    );
    const keypair = readEncryptionKeypair(storage, pubkey);
    if (!keypair) return;
    accountServices
      .startDirectMessages(pubkey, keypair)
      .catch((error: unknown) => console.error("Failed to initialize DM service:", error));
  }

  function handleChange(account: AccountPointer | null, signer: Signer | null): void {
    const pubkey = account?.pubkey;
    accountServices.stopDirectMessages();
    // What a visitor has pressed for is meant for the account that he logs in with.
    if (client.pubkey && client.pubkey !== pubkey) client.forgetWantedRelays();
    // Before anything is asked: relays may want to know who is there.
    client.signer = signer ?? undefined;
    client.pubkey = pubkey;
    lists.setOwner(pubkey ?? null);
    if (pubkey && areServicesThere) startServices(pubkey);
  }

  const session = createAccountSession({
    storage,
    onChange: handleChange,
    publishFirstLists: createFirstLists({ storage, updates: lists.updates }),
  });
  const publishing = createPublishing({
    client,
    database,
    storage,
    addDeletedEvent: (event) => addDeletedEvent(event),
    getCurrent: session.get,
    getUsername: () => lists.get().profile?.username,
  });
  const { updateNotificationsSeenAt, followVisibility } = createNotificationsSeen({
    storage,
    getCurrent: session.get,
    setNotificationsSeen: lists.setNotificationsSeen,
    publish: publishing.publish,
  });

  function followEmojis(): () => void {
    let shown: NostrEvent | null = null;
    const show = () => {
      const { userEmojiListEvent } = lists.get();
      if (userEmojiListEvent === shown) return;
      shown = userEmojiListEvent;
      accountServices.initEmojis(userEmojiListEvent);
    };
    show();
    return lists.listen(show);
  }

  return {
    session,
    lists,
    actions: { ...session.actions, ...lists.updates, ...publishing, updateNotificationsSeenAt },

    /** Logs in who was here last; nothing of it needs the page to be drawn. */
    logIn: session.logIn,

    /**
     * Logs in who was here last, and hides what is deleted from now on. Returns what ends the following of other tabs
     * and the address.
     */
    start(hideDeletedEvent: (event: NostrEvent) => void): () => void {
      addDeletedEvent = hideDeletedEvent;
      if (client.pubkey && !areServicesThere) startServices(client.pubkey);
      areServicesThere = true;
      const endings = [followEmojis(), followVisibility(), session.start()];
      return () => {
        for (const end of endings) end();
      };
    },
  };
}
