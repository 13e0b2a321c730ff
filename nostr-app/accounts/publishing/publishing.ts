/*
 * Signs and sends what the logged-in account says, deletes its notes, and hands encryption to its
 * signer. publish and attemptDelete read account and signer once through getAuthor and carry that
 * pair to the end, so a switch halfway doesn't change who signs. signDraft remembers an event that
 * isn't replaceable until forget is called, here after sending has succeeded or when somebody else
 * turns out to have signed. The encryption methods keep no author and ask getCurrent at each call.
 */
import type { NostrEvent } from "nostr-tools/core";
import { lookupMessage } from "../../i18n/lookupMessage.ts";
import type { Publishing } from "../../providers/contexts/NostrContext.ts";
import { toast } from "../../providers/toast.ts";
import type { ClientService } from "../../services/client/clientService.ts";
import { type Signer, signEventWith } from "../../services/client/signer.ts";
import type { IndexedDbService } from "../../services/database/indexedDbService.ts";
import { createDeletionRequestDraftEvent } from "../../services/events/actionDrafts.ts";
import { isReplaceableKind } from "../../services/events/coordinates.ts";
import { isProtectedEvent } from "../../services/events/tags.ts";
import { formatPubkey } from "../../services/events/userIds.ts";
import type { AccountPointer } from "../../services/settings/account.ts";
import type { LocalStorageService } from "../../services/settings/localStorageService.ts";
import { confirmLate } from "../../services/util/confirmLate.ts";
import { accountServices } from "../accountServices.ts";
import { readEncryptionKeypair } from "../encryptionKeypair.ts";
import { type Author, createSignDrafts } from "./signDrafts.ts";

export interface PublishingDeps {
  client: Pick<
    ClientService,
    "publishEvent" | "determineTargetRelays" | "getSeenEventRelayUrls" | "fetchProfile" | "signHttpAuth"
  >;
  database: Pick<IndexedDbService, "getReplaceableEvent" | "deleteEvent" | "deleteReplaceableEvent">;
  storage: Pick<LocalStorageService, "getEncryptionKeyPrivkey">;
  /**
   * After an await this can give another pair, so an action of several steps must hold on to its
   * first answer.
   */
  getCurrent: () => { account: AccountPointer | null; signer: Signer | null };
  /** The name that the current account goes by. */
  getUsername: () => string | undefined;
  addDeletedEvent: (event: NostrEvent) => void;
}

/** All that the current account says to the network. An action ends as the account that it began with, or fails. */
export function createPublishing(deps: PublishingDeps): Publishing {
  const { client, database, storage, getCurrent, getUsername, addDeletedEvent } = deps;
  const { signDraft } = createSignDrafts({ database });

  // Throws unless both are there, so callers need no null checks. Accounts that can only look get
  // through here; publish refuses them by signerType.
  function getAuthor(): Author {
    const { account, signer } = getCurrent();
    if (account && signer) return { account, signer };
    throw new Error(lookupMessage("You need to login first"));
  }

  /** After a switch the event goes over connections of its own: relays must not learn that two accounts are one. */
  async function send(urls: string[], event: NostrEvent, { signer }: Author): Promise<void> {
    // Signers are compared by identity: the same account with a newly made signer counts as a
    // switch too.
    await client.publishEvent(urls, event, getCurrent().signer === signer ? undefined : signer);
  }

  /** An extension or remote signer may work for somebody else by now. */
  async function confirmAuthor(event: NostrEvent, currentUsername: string): Promise<void> {
    // One account's list would take the place of the other's.
    if (isReplaceableKind(event.kind)) {
      throw new Error(lookupMessage("Your signer works for another account now. Nothing was published."));
    }
    // A failed lookup must not stand in the way of the question; the formatted public key then
    // takes the place of the name.
    const profile = await client.fetchProfile(event.pubkey).catch(() => null);
    const eventAuthorName = profile?.username ?? formatPubkey(event.pubkey);
    const question = lookupMessage(
      "You are about to publish an event signed by [{{eventAuthorName}}]. You are currently logged in as [{{currentUsername}}]. Are you sure?",
      { eventAuthorName, currentUsername },
    );
    if (!(await confirmLate(question))) throw new Error(lookupMessage("Cancelled"));
  }

  const getEncryptionKeypair = () => readEncryptionKeypair(storage, getCurrent().account?.pubkey);

  return {
    async signEvent(draft) {
      const { signer } = getCurrent();
      if (!signer) throw new Error(lookupMessage("sign event failed"));
      return signEventWith(signer, draft);
    },

    async publish(draft, { minPow, ...targets } = {}) {
      // Has to come before the first await, after which getCurrent may already give somebody else.
      const author = getAuthor();
      const { pubkey, signerType } = author.account;
      if (signerType === "npub") throw new Error(lookupMessage("You need to login first"));
      // Read before signing for the same reason: by the time confirmAuthor asks, getUsername could
      // name the account switched to.
      const username = getUsername() ?? formatPubkey(pubkey);
      const { event, forget } = await signDraft(author, draft, minPow);
      if (event.pubkey !== pubkey) {
        // Without forget, the next press would get the same wrongly signed event back. With it,
        // the signer is asked again and may work for the right account by then.
        await confirmAuthor(event, username).catch((error: unknown) => {
          forget();
          throw error;
        });
      }
      // When this rejects, forget is not reached. Pressing again then sends the same id, and
      // relays that took it the first time don't get a second event.
      await send(await client.determineTargetRelays(event, targets), event, author);
      forget();
      return event;
    },

    async attemptDelete(event) {
      const author = getAuthor();
      const refusal = new Error(lookupMessage("You can only delete your own notes"));
      // Checked before signing, so that no signer is asked for a request that would be refused
      // anyway.
      if (event.pubkey !== author.account.pubkey) throw refusal;
      const { event: request, forget } = await signDraft(author, createDeletionRequestDraftEvent(event));
      // A deletion request counts only for events of the key that signed it, so one from another
      // key is dropped instead of sent.
      if (request.pubkey !== event.pubkey) {
        forget();
        throw refusal;
      }
      const seenOn = client.getSeenEventRelayUrls(event.id);
      // A protected note must not become known elsewhere, so the relays it was seen on are the
      // only targets. For other notes they come on top of the usual ones.
      const targets = isProtectedEvent(event)
        ? { specifiedRelayUrls: seenOn }
        : { additionalRelayUrls: seenOn };
      const urls = await client.determineTargetRelays(event, targets);
      await send(urls, request, author);
      forget();
      addDeletedEvent(event);
      // After a reload only relays may bring it back.
      const isReplaceable = isReplaceableKind(event.kind);
      // The request is out and can't be called back, so a failing database doesn't turn the
      // deletion into an error.
      await (isReplaceable ? database.deleteReplaceableEvent(event) : database.deleteEvent(event.id)).catch(
        () => {},
      );
      // An address listed twice counts once: a, b, a gives 2.
      toast.success(
        lookupMessage("Deletion request sent to {{count}} relays", { count: new Set(urls).size }),
      );
    },

    signHttpAuth: client.signHttpAuth,
    // Without a signer these four methods fall back to a fixed text instead of throwing; a failure
    // of the signer itself still rejects.
    nip04Encrypt: async (pubkey, text) => getCurrent().signer?.nip04Encrypt(pubkey, text) ?? "",
    nip04Decrypt: async (pubkey, text) => getCurrent().signer?.nip04Decrypt(pubkey, text) ?? "",
    nip44Encrypt: async (pubkey, text) => getCurrent().signer?.nip44Encrypt(pubkey, text) ?? "",
    nip44Decrypt: async (pubkey, text) => getCurrent().signer?.nip44Decrypt(pubkey, text) ?? "",

    getEncryptionKeypair,
    hasEncryptionKey: () => getEncryptionKeypair() !== null,
    async ensureEncryptionKey() {
      // Signer and public key come from one reading, so the key is set up for the account whose
      // signer is used.
      const { account, signer } = getCurrent();
      if (!account || !signer) throw new Error("Not logged in");
      return accountServices.initializeEncryption(signer, account.pubkey);
    },
  };
}
