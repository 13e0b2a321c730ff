import type { NostrEvent } from "nostr-tools/core";
import { lookupMessage } from "../../i18n/lookupMessage.ts";
import { PublishError } from "../../services/client/publishing.ts";
import type { EventSigner } from "../../services/client/signer.ts";
import type { DmMessage, Rumor, WrappedMessage } from "../../services/database/records.ts";
import { getFirstTagValue, getTagValues } from "../../services/events/tags.ts";
import { TooLargeError } from "../../services/relays/sockets/eventSize.ts";
import { BoundedMap } from "../../services/util/boundedMap.ts";
import { untilOnline } from "../../services/util/untilOnline.ts";
import { withTimeLimit } from "../../services/util/withTimeLimit.ts";
import { type GiftWraps, giftWrapService } from "../wraps/giftWrapService.ts";
import type { AnnouncedKeys } from "./announcedKeys.ts";
import type { Engine } from "./engineState.ts";
import type { SavedMessages } from "./messages.ts";
import { createOwnCopies, WRAPS_LAST_MS } from "./ownCopies.ts";

/** What has changed since would cost the message. */
const ANSWER_LASTS_MS = 10_000;
/** So long a message waits for that answer. One that comes later is heeded, too. */
const ANSWER_TIMEOUT_MS = 3000;

/** Whoever gets messages looks on all of his relays: one that has taken it is enough, however many are dead. */
function assertNowhere(error: unknown): void {
  if (!(error instanceof PublishError && error.isOut)) throw error;
}

/** What is shorter fits every relay. */
const SMALL_RUMOR_LENGTH = 4000;

/** How a message went out. */
export interface Delivery {
  recipient: string;
  relayUrls: string[];
  /** Where the account's other devices look. The recipient doesn't wait for that. */
  ownRelayUrls: Promise<string[]>;
  wrapped: WrappedMessage;
}

export interface DeliveriesDeps {
  engine: Engine;
  saved: SavedMessages;
  refresh: AnnouncedKeys["refresh"];
  getRecipientEncryptionPubkey: (peer: string) => Promise<string | null>;
}

/** The way of one message to the recipient's relays, and to those of the account's other devices. */
export function createDeliveries({ engine, saved, refresh, getRecipientEncryptionPubkey }: DeliveriesDeps) {
  const { client, encryptionKeys, retryAfterMs, state } = engine;
  /** The same wraps go out again after a failure, so that no relay has a message twice. */
  const pendingPublishData = new BoundedMap<string, WrappedMessage>({ maxSize: 100 });

  function getKeypair(account: string) {
    const running = state.account === account ? state.run?.keypair : undefined;
    const keypair = running ?? encryptionKeys.getEncryptionKeypair(account);
    if (!keypair) throw new Error("Encryption keypair not available");
    return keypair;
  }

  function assertSigner(signer: EventSigner | undefined): EventSigner {
    if (!signer) throw new Error("Signer not available");
    return signer;
  }

  async function getRecipientKey(peer: string): Promise<string> {
    const encryptionPubkey = await getRecipientEncryptionPubkey(peer);
    if (!encryptionPubkey) throw new Error(lookupMessage("Recipient does not have encryption key published"));
    return encryptionPubkey;
  }

  function getRecipient({ decryptedRumor }: DmMessage): string {
    const [recipient] = getTagValues(decryptedRumor, "p");
    if (!recipient) throw new Error("Recipient pubkey not found in rumor");
    return recipient;
  }

  async function buildPublishData(
    message: DmMessage,
    recipient: string,
    givenSigner: EventSigner | undefined,
  ): Promise<GiftWraps> {
    const keypair = getKeypair(message.senderPubkey);
    const signer = assertSigner(givenSigner);
    const recipientKey = await getRecipientKey(recipient);
    return giftWrapService.wrapRumor(
      message.decryptedRumor,
      signer,
      keypair.privkey,
      recipient,
      recipientKey,
    );
  }

  /** Only the current form must arrive. Gives whether it did; for the recipient it fails instead. */
  async function publishGiftWraps(
    relayUrls: string[],
    giftWraps: NostrEvent[],
    signer: EventSigner | undefined,
    isStrict: boolean,
  ): Promise<boolean> {
    // After a switch they go over connections of their own: relays must not learn that two accounts are one.
    const apart = client.signer === signer ? undefined : signer;
    const results = await Promise.allSettled(
      giftWraps.map((wrap) => client.publishEvent(relayUrls, wrap, apart).catch(assertNowhere)),
    );
    for (const [position, result] of results.entries()) {
      if (result.status === "fulfilled") continue;
      if (position === 0 && isStrict) throw result.reason;
      const form = position === 0 ? "current" : "legacy";
      console.warn(`[DM] gift wrap publish failed (${form}):`, result.reason);
    }
    return results[0]?.status === "fulfilled";
  }

  async function publishOwnCopy(
    { ownRelayUrls, wrapped }: Pick<Delivery, "ownRelayUrls" | "wrapped">,
    signer: EventSigner | undefined,
  ): Promise<boolean> {
    const relayUrls = await ownRelayUrls;
    if (relayUrls.length === 0) return true;
    return publishGiftWraps(relayUrls, wrapped.selfGiftWraps, signer, false);
  }
  const ownCopies = createOwnCopies({
    ...engine,
    forgetWrapped: saved.forgetWrapped,
    publish: async ({ senderPubkey, wrapped }, signer) =>
      !wrapped || publishOwnCopy({ ownRelayUrls: client.fetchDmRelays(senderPubkey), wrapped }, signer),
  });

  /** Gives whether the account's other devices get it, too. */
  async function publishToBoth(delivery: Delivery, signer: EventSigner | undefined): Promise<boolean> {
    const sending = publishGiftWraps(delivery.relayUrls, delivery.wrapped.recipientGiftWraps, signer, true);
    const copying = publishOwnCopy(delivery, signer);
    // What is called failed may be deleted or written anew: nothing of it is on its way any more then.
    await Promise.allSettled([sending, copying]);
    await sending;
    return copying;
  }

  /** As it went out before, unless it would not be found or not be read any more. */
  async function findWrapped({ id, wrapped }: DmMessage, recipient: string) {
    const known = pendingPublishData.get(id) ?? wrapped;
    const [first] = known?.recipientGiftWraps ?? [];
    if (!known || !first || Date.now() - known.madeAtMs >= WRAPS_LAST_MS) return undefined;
    const recipientKey = await getRecipientEncryptionPubkey(recipient);
    return !recipientKey || getFirstTagValue(first, "p") === recipientKey ? known : undefined;
  }

  async function wrap(message: DmMessage, recipient: string, signer: EventSigner | undefined) {
    const { id } = message;
    const wraps = await buildPublishData(message, recipient, signer);
    const wrapped = { ...wraps, madeAtMs: Date.now() };
    pendingPublishData.set(id, wrapped);
    // Only the next page would need them.
    await saved
      .persistWrapped(id, wrapped)
      .catch((error: unknown) => console.warn("[DM] a wrapped message could not be stored:", error));
    return wrapped;
  }

  async function bringOut(
    message: DmMessage,
    signer: EventSigner | undefined,
    isAgain: boolean,
  ): Promise<Delivery> {
    const { id, senderPubkey } = message;
    await saved.persistSendState(id, "sending");
    const recipient = getRecipient(message);
    // What is written to a relay or a key that somebody has left never arrives. The copies are for one's other devices.
    const pauseMs = isAgain ? 0 : ANSWER_LASTS_MS;
    const asking = Promise.all([recipient, senderPubkey].map((pubkey) => refresh(pubkey, pauseMs)));
    await withTimeLimit(asking, ANSWER_TIMEOUT_MS).catch(() => {});
    const wrapped = (await findWrapped(message, recipient)) ?? (await wrap(message, recipient, signer));
    const relayUrls = await client.fetchDmRelays(recipient);
    const delivery = { recipient, relayUrls, ownRelayUrls: client.fetchDmRelays(senderPubkey), wrapped };
    const hasOwnCopy = await publishToBoth(delivery, signer);
    pendingPublishData.delete(id);
    await saved.persistSendState(id);
    if (hasOwnCopy) await saved.forgetWrapped(id);
    else void ownCopies.addLater(id);
    return delivery;
  }

  /** The slowest relays may tell only later that somebody gets messages elsewhere. */
  async function isStillAt(relayUrls: string[], pubkey: string): Promise<boolean> {
    await client.awaitLateAnswers(pubkey);
    const newestUrls = await client.fetchDmRelays(pubkey, false);
    return newestUrls.every((url) => relayUrls.includes(url));
  }

  /** Fails when none of the recipient's relays takes so much, as far as they tell. */
  async function assertFits(rumor: Rumor, recipient: string): Promise<void> {
    if (JSON.stringify(rumor).length < SMALL_RUMOR_LENGTH) return;
    const relayUrls = await client.fetchDmRelays(recipient);
    const learning = Promise.all(relayUrls.map((url) => client.pool.learnLimits(url)));
    await withTimeLimit(learning, ANSWER_TIMEOUT_MS).catch(() => {});
    const maxSize = Math.max(...relayUrls.map((url) => client.pool.getMaxEventSize(url)));
    if (relayUrls.length === 0 || maxSize === Number.POSITIVE_INFINITY) return;
    const size = await giftWrapService.measureGiftWrap(rumor);
    if (size > maxSize) throw new TooLargeError(size);
  }

  return {
    assertFits,
    bringOut,
    resumeOwnCopies: ownCopies.resume,
    /** Whether nobody would be asked to sign it a second time. */
    isWrapped: (id: string): boolean => pendingPublishData.has(id),
    forgetWraps: (): void => pendingPublishData.clear(),

    /** Fails with the reason why nothing can be written to somebody. */
    async assertWritable(sender: string, recipient: string): Promise<void> {
      getKeypair(sender);
      assertSigner(client.signer);
      await getRecipientKey(recipient);
    },

    /** Resolves once relays could tell where both sides get messages; gives up when the account is left. */
    async untilPlacesKnown({ senderPubkey }: DmMessage, { recipient }: Delivery): Promise<void> {
      const ask = async (pauseMs?: number) => {
        const answers = await Promise.all([recipient, senderPubkey].map((side) => refresh(side, pauseMs)));
        return answers.every(Boolean);
      };
      let areKnown = await ask();
      for (let waitMs = retryAfterMs; !areKnown && waitMs < WRAPS_LAST_MS; waitMs *= 2) {
        await untilOnline(waitMs);
        if (state.account !== senderPubkey) return;
        areKnown = await ask(0);
      }
    },

    /**
     * Gives whether the message must go out once more, because the recipient had another key or other relays by then, and
     * gets it ready for that.
     */
    async hasMissed(message: DmMessage, { recipient, relayUrls, wrapped }: Delivery): Promise<boolean> {
      const isAtHome = await isStillAt(relayUrls, recipient);
      if (isAtHome && (await findWrapped({ ...message, wrapped }, recipient))) return false;
      pendingPublishData.set(message.id, wrapped);
      await saved.persistSendState(message.id, "sending");
      return true;
    },

    /** Copies a message that has arrived to where the account's other devices look by now. */
    async followOwnDevices({ senderPubkey }: DmMessage, { ownRelayUrls, wrapped }: Delivery): Promise<void> {
      if ((await isStillAt(await ownRelayUrls, senderPubkey)) || state.account !== senderPubkey) return;
      await publishOwnCopy({ ownRelayUrls: client.fetchDmRelays(senderPubkey), wrapped }, client.signer);
    },
  };
}
