import { bytesToHex, hexToBytes } from "@noble/hashes/utils.js";
import type { EventTemplate, NostrEvent } from "nostr-tools/core";
import { decrypt, encrypt } from "nostr-tools/nip44";
import { generateSecretKey, getPublicKey } from "nostr-tools/pure";
import { readEncryptionKeypair } from "../../accounts/encryptionKeypair.ts";
import { getCachedConversationKey } from "../../accounts/signers/conversationKeys.ts";
import type { EncryptionKeypair } from "../../providers/contexts/NostrContext.ts";
import type { ClientService } from "../../services/client/clientService.ts";
import { NoAnswerError } from "../../services/client/lookups/lookUp.ts";
import { type EventSigner, signEventWith } from "../../services/client/signer.ts";
import { AdditionalKind } from "../../services/constants/kinds.ts";
import { RETIRED_KEY_MAX_AGE, RETIRED_KEY_MAX_COUNT } from "../../services/constants/limits.ts";
import { getFirstTagValue } from "../../services/events/tags.ts";
import { getDefaultRelayUrls } from "../../services/relays/relayUrls.ts";
import type { LocalStorageService } from "../../services/settings/localStorageService.ts";
import {
  getClientPubkeyFromEvent,
  getEncryptionPubkeyFromEvent,
  getTransferRecipientClientPubkeyFromEvent,
  getUsableEncryptionPubkey,
  getVerificationCode,
} from "./keyEvents.ts";
import { runInKeyTurn } from "./runInKeyTurn.ts";

const MAX_WRITE_RELAYS = 5;

export interface EncryptionKeyDeps {
  client: Pick<
    ClientService,
    | "fetchDmRelays"
    | "fetchRelayList"
    | "fetchEncryptionKeyAnnouncementEvent"
    | "updateEncryptionKeyAnnouncementCache"
    | "query"
    | "subscribe"
    | "publishEvent"
  >;
  storage: LocalStorageService;
}

export type EncryptionKeyService = ReturnType<typeof createEncryptionKeyService>;

function hexToKeypair(hexKey: string): EncryptionKeypair {
  const privkey = hexToBytes(hexKey);
  return { privkey, pubkey: getPublicKey(privkey) };
}

function generateClientKeypair(): EncryptionKeypair {
  const privkey = generateSecretKey();
  return { privkey, pubkey: getPublicKey(privkey) };
}

const encryptWithNip44 = (privkey: Uint8Array, pubkey: string, text: string) =>
  encrypt(text, getCachedConversationKey(privkey, pubkey));
const decryptWithNip44 = (privkey: Uint8Array, pubkey: string, text: string) =>
  decrypt(text, getCachedConversationKey(privkey, pubkey));

/**
 * The key of an account's private messages: made here, announced to everybody, and handed from one device of the account
 * to the next. A key that opens past messages is never dropped before its time.
 */
export function createEncryptionKeyService({ client, storage }: EncryptionKeyDeps) {
  const getEncryptionKeypair = (pubkey: string) => readEncryptionKeypair(storage, pubkey);

  async function getRelays(pubkey: string) {
    const [dmRelays, relayList] = await Promise.all([
      client.fetchDmRelays(pubkey),
      client.fetchRelayList(pubkey),
    ]);
    const writeRelays = relayList.write.slice(0, MAX_WRITE_RELAYS);
    return {
      dmRelays,
      writeRelays,
      relays: [...new Set([...dmRelays, ...writeRelays, ...getDefaultRelayUrls()])],
    };
  }

  /** Fails, before anything goes out, when the signer works for somebody else by now. */
  async function sign(
    signer: EventSigner,
    pubkey: string,
    draft: Omit<EventTemplate, "created_at">,
    earliestAt = 0,
  ) {
    const createdAt = Math.max(Math.floor(Date.now() / 1000), earliestAt);
    const event = await signEventWith(signer, { ...draft, created_at: createdAt });
    if (event.pubkey !== pubkey) throw new Error("Signed by another account");
    return event;
  }

  function pruneRetired(pubkey: string): void {
    const keys = storage.getRetiredEncryptionKeyPrivkeys(pubkey);
    const valid = keys
      .filter(({ retiredAt }) => Date.now() - retiredAt < RETIRED_KEY_MAX_AGE)
      .slice(0, RETIRED_KEY_MAX_COUNT);
    if (valid.length < keys.length) storage.setRetiredEncryptionKeyPrivkeys(pubkey, valid);
  }

  /** Makes this the current key. The one before still opens what was written to it. */
  const replaceKey = (pubkey: string, privkey: string) =>
    storage.replaceEncryptionKeyPrivkey(pubkey, privkey, Date.now());

  function generateEncryptionKey(pubkey: string): EncryptionKeypair {
    const keypair = generateClientKeypair();
    replaceKey(pubkey, bytesToHex(keypair.privkey));
    return keypair;
  }

  /**
   * Fails when nothing is found and nobody could be asked: that doesn't mean that there is none. `isSure` is false when
   * nothing is found, and one of the account's own relays has not answered.
   */
  async function findAnnouncement(pubkey: string): Promise<{ event: NostrEvent | null; isSure: boolean }> {
    const { dmRelays, writeRelays, relays } = await getRelays(pubkey);
    const answered = new Set<string>();
    const filter = { kinds: [AdditionalKind.ENCRYPTION_KEY_ANNOUNCEMENT], authors: [pubkey], limit: 1 };
    const [found, stored] = await Promise.all([
      client.query(relays, filter, { onanswer: (url) => answered.add(url) }),
      client.fetchEncryptionKeyAnnouncementEvent(pubkey, false).catch(() => null),
    ]);
    const candidates = stored ? [...found, stored] : found;
    // The sort keeps the order of equals: what relays have goes first.
    const [newest] = candidates.sort((one, other) => other.created_at - one.created_at);
    if (!newest) {
      if (answered.size === 0) throw new NoAnswerError();
      const haveAllAnswered = [...dmRelays, ...writeRelays].every((url) => answered.has(url));
      return { event: null, isSure: haveAllAnswered || storage.isNewAccount(pubkey) };
    }
    // The next one must be dated after it, and the clock of the device that made it may run ahead.
    await client.updateEncryptionKeyAnnouncementCache(newest).catch(() => {});
    return { event: newest, isSure: true };
  }

  const queryEncryptionKeyAnnouncement = async (pubkey: string): Promise<NostrEvent | null> =>
    (await findAnnouncement(pubkey)).event;

  /** Gives null without a key. Nobody hears of a key that this device could lose. */
  async function publishEncryptionKeyAnnouncement(
    signer: EventSigner,
    pubkey: string,
  ): Promise<NostrEvent | null> {
    const { dmRelays, relays } = await getRelays(pubkey);
    if (dmRelays.length === 0) {
      throw new Error("You should set up at least one DM relay before announcing encryption key");
    }
    const keypair = getEncryptionKeypair(pubkey);
    if (!keypair) return null;
    await storage.secretsSaved();
    const known = await client.fetchEncryptionKeyAnnouncementEvent(pubkey, false).catch(() => null);
    const draft = {
      kind: AdditionalKind.ENCRYPTION_KEY_ANNOUNCEMENT,
      content: "",
      tags: [["n", keypair.pubkey]],
    };
    // Relays keep the newest, and a clock that ran ahead may have dated the last one.
    const event = await sign(signer, pubkey, draft, known ? known.created_at + 1 : 0);
    await client.publishEvent(relays, event);
    await client.updateEncryptionKeyAnnouncementCache(event);
    return event;
  }

  /** True when the key was accepted and stored. */
  async function importKeyFromTransfer(
    pubkey: string,
    event: NostrEvent,
    client: EncryptionKeypair,
    expectedPubkey?: string | null,
  ): Promise<boolean> {
    const senderPubkey = getFirstTagValue(event, "P");
    if (event.pubkey !== pubkey || !senderPubkey) return false;
    try {
      const privkey = decryptWithNip44(client.privkey, senderPubkey, event.content);
      if (!/^[0-9a-f]{64}$/i.test(privkey)) return false;
      const { pubkey: receivedPubkey } = hexToKeypair(privkey);
      if (expectedPubkey && receivedPubkey !== expectedPubkey) return false;
      replaceKey(pubkey, privkey);
    } catch {
      return false;
    }
    // What was written to this key before it came is on the relays still.
    storage.clearDmSyncState(pubkey);
    return true;
  }

  return {
    hasEncryptionKey: (pubkey: string) => storage.getEncryptionKeyPrivkey(pubkey) !== null,
    getEncryptionKeypair,
    hexToKeypair,
    generateEncryptionKey,
    generateClientKeypair,
    getRelays,
    findAnnouncement,
    queryEncryptionKeyAnnouncement,
    publishEncryptionKeyAnnouncement,
    importKeyFromTransfer,
    encryptWithNip44,
    decryptWithNip44,
    getEncryptionPubkeyFromEvent,
    getClientPubkeyFromEvent,
    getTransferRecipientClientPubkeyFromEvent,
    getVerificationCode,

    /** For new relays. What another device has announced meanwhile stays, so nothing is signed unless there is none. */
    async repeatEncryptionKeyAnnouncement(signer: EventSigner, pubkey: string): Promise<void> {
      const event = await queryEncryptionKeyAnnouncement(pubkey);
      if (event) await client.publishEvent((await getRelays(pubkey)).relays, event);
      else await publishEncryptionKeyAnnouncement(signer, pubkey);
    },

    /** The current key joins the retired ones, which still open older messages. */
    removeEncryptionKey(pubkey: string): void {
      if (storage.getEncryptionKeyPrivkey(pubkey)) storage.retireEncryptionKeyPrivkey(pubkey, Date.now());
      pruneRetired(pubkey);
    },

    /** Makes a retired key the current one again, when it is the one with this public key. */
    restoreRetiredKey(pubkey: string, encryptionPubkey: string): EncryptionKeypair | null {
      const retired = storage.getRetiredEncryptionKeyPrivkeys(pubkey);
      const wanted = retired.find(({ privkey }) => hexToKeypair(privkey).pubkey === encryptionPubkey);
      if (!wanted) return null;
      replaceKey(pubkey, wanted.privkey);
      return hexToKeypair(wanted.privkey);
    },

    /** The newest first. */
    getValidRetiredKeypairs(pubkey: string): EncryptionKeypair[] {
      pruneRetired(pubkey);
      return storage.getRetiredEncryptionKeyPrivkeys(pubkey).map(({ privkey }) => hexToKeypair(privkey));
    },

    /** The stored key, or a new one that everybody is told of. */
    initializeEncryption(signer: EventSigner, pubkey: string): Promise<EncryptionKeypair> {
      return runInKeyTurn(pubkey, async () => {
        const stored = getEncryptionKeypair(pubkey);
        if (stored) return stored;
        const { event, isSure } = await findAnnouncement(pubkey);
        if (event) throw new Error("EXISTING_KEY_ANNOUNCEMENT");
        if (!isSure) throw new NoAnswerError();
        const keypair = generateEncryptionKey(pubkey);
        await publishEncryptionKeyAnnouncement(signer, pubkey);
        return keypair;
      });
    },

    /** Asks the account's other devices for the key. */
    async publishClientKeyAnnouncement(
      signer: EventSigner,
      pubkey: string,
      clientKeypair: EncryptionKeypair,
    ): Promise<NostrEvent> {
      const { relays } = await getRelays(pubkey);
      const event = await sign(signer, pubkey, {
        kind: AdditionalKind.CLIENT_KEY_ANNOUNCEMENT,
        content: "",
        tags: [
          ["pubkey", clientKeypair.pubkey],
          ["P", clientKeypair.pubkey],
        ],
      });
      // This device must not offer its own request to itself.
      storage.addProcessedSyncRequestId(event.id);
      await client.publishEvent(relays, event);
      return event;
    },

    /** Waits for the key. Returns what ends the waiting. */
    async subscribeToKeyTransfer(
      pubkey: string,
      clientKeypair: EncryptionKeypair,
      onImported: () => void,
    ): Promise<() => void> {
      // Known long before the user has compared the codes; a silent relay doesn't hold up the request.
      const expected = queryEncryptionKeyAnnouncement(pubkey).then(getUsableEncryptionPubkey, () => null);
      const { relays } = await getRelays(pubkey);
      let isOver = false;
      const end = () => {
        isOver = true;
        subscription.close();
      };
      const subscription = client.subscribe(
        relays,
        { kinds: [AdditionalKind.KEY_TRANSFER], authors: [pubkey], "#p": [clientKeypair.pubkey] },
        {
          onevent: async (event) => {
            if (isOver) return;
            const expectedPubkey = await expected;
            if (isOver) return;
            const isAccepted = await importKeyFromTransfer(pubkey, event, clientKeypair, expectedPubkey);
            if (!isAccepted || isOver) return;
            end();
            onImported();
          },
        },
      );
      return end;
    },

    /** Sends the key to a device that has asked for it. Gives null when there is none to send. */
    async exportKeyForTransfer(
      signer: EventSigner,
      pubkey: string,
      clientPubkey: string,
    ): Promise<NostrEvent | null> {
      const keypair = getEncryptionKeypair(pubkey);
      if (!keypair) return null;
      const { relays } = await getRelays(pubkey);
      const sender = generateClientKeypair();
      const event = await sign(signer, pubkey, {
        kind: AdditionalKind.KEY_TRANSFER,
        content: encryptWithNip44(sender.privkey, clientPubkey, bytesToHex(keypair.privkey)),
        tags: [
          ["P", sender.pubkey],
          ["p", clientPubkey],
        ],
      });
      await client.publishEvent(relays, event);
      return event;
    },
  };
}
