import { bytesToHex } from "@noble/hashes/utils.js";
import type { NostrEvent } from "nostr-tools/core";
import { PublishError } from "../../services/client/publishing.ts";
import type { EventSigner } from "../../services/client/signer.ts";
import { AdditionalKind } from "../../services/constants/kinds.ts";
import type { DmMessage, Rumor, WrappedMessage } from "../../services/database/records.ts";
import { getFirstTagValue, getTagValues } from "../../services/events/tags.ts";
import { isTooLarge, TooLargeError } from "../../services/relays/sockets/eventSize.ts";
import { BoundedMap } from "../../services/util/boundedMap.ts";
import { hasComeOnlineSince, hasJustComeOnline } from "../../services/util/online.ts";
import { isTurnTaken, runInTurn } from "../../services/util/runInTurn.ts";
import { untilOnline } from "../../services/util/untilOnline.ts";
import { withTimeLimit } from "../../services/util/withTimeLimit.ts";
import { type GiftWraps, giftWrapService } from "../wraps/giftWrapService.ts";
import type { AnnouncedKeys } from "./announcedKeys.ts";
import type { Conversations } from "./conversations.ts";
import type { Engine } from "./engineState.ts";
import { buildMillisecondTag, createMessageRecord, isReaction, REACTION_KIND } from "./messageRecords.ts";
import type { SavedMessages } from "./messages.ts";
import { createOwnCopies, WRAPS_LAST_MS } from "./ownCopies.ts";

export type SendingStatus = "sending" | "sent" | "failed";
export type ReplyTo = NonNullable<DmMessage["replyTo"]>;

/** What the recipient has changed since would cost the message. */
const ANSWER_LASTS_MS = 10_000;
/** So long a message waits for that answer. One that comes later is heeded, too. */
const ANSWER_TIMEOUT_MS = 3000;

/** How long a mark says that a message has gone out. */
const SENT_SHOWN_MS = 3000;
/** A clock that ran this far ahead was wrong; its times are not kept up. */
const MAX_MS_AHEAD = 60_000;

/** What is shorter fits every relay. */
const SMALL_RUMOR_LENGTH = 4000;

/** One tab at a time sends a message. */
const getTurnName = (messageId: string) => `message ${messageId}`;

let lastTimeMs = 0;

/** Each message of this device has a later time than the one before, also within one millisecond. */
export function allocateRumorTimestamp(): { createdAt: number; millisecond: number } {
  const now = Date.now();
  lastTimeMs = lastTimeMs - now > MAX_MS_AHEAD ? now : Math.max(now, lastTimeMs + 1);
  return { createdAt: Math.floor(lastTimeMs / 1000), millisecond: lastTimeMs % 1000 };
}

/** Whoever gets messages looks on all of his relays: one that has taken it is enough, however many are dead. */
function assertNowhere(error: unknown): void {
  if (!(error instanceof PublishError && error.isOut)) throw error;
}

export interface SendingDeps {
  engine: Engine;
  saved: SavedMessages;
  conversations: Conversations;
  refresh: AnnouncedKeys["refresh"];
  getRecipientEncryptionPubkey: (peer: string) => Promise<string | null>;
}

/** How a message went out. */
interface Delivery {
  recipient: string;
  relayUrls: string[];
  wrapped: WrappedMessage;
}

interface DeliveryOptions {
  isAgain?: boolean;
  store?: () => Promise<void>;
  onGivenUp?: ((reason: unknown) => void) | undefined;
}

/** Messages, files and reactions that the account sends. */
export function createSending(deps: SendingDeps) {
  const { engine, saved, conversations, refresh, getRecipientEncryptionPubkey } = deps;
  const { client, database, listeners, encryptionKeys, state, retryAfterMs } = engine;
  const sendingStatuses = new BoundedMap<string, SendingStatus>({ maxSize: 1000 });
  /** The same wraps go out again after a failure, so that no relay has a message twice. */
  const pendingPublishData = new BoundedMap<string, WrappedMessage>({ maxSize: 100 });

  /** By this page. Another tab can be at a message too. */
  const delivering = new Set<string>();

  function setStatus(id: string, status: SendingStatus | undefined): void {
    if (status) sendingStatuses.set(id, status);
    else sendingStatuses.delete(id);
    listeners.tell("sendingStatusChanged");
  }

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
    if (!encryptionPubkey) throw new Error("Recipient does not have encryption key published");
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
    { senderPubkey, wrapped }: Pick<DmMessage, "senderPubkey" | "wrapped">,
    signer: EventSigner | undefined,
  ): Promise<boolean> {
    const relayUrls = await client.fetchDmRelays(senderPubkey);
    if (relayUrls.length === 0 || !wrapped) return true;
    return publishGiftWraps(relayUrls, wrapped.selfGiftWraps, signer, false);
  }
  const ownCopies = createOwnCopies({
    ...engine,
    forgetWrapped: saved.forgetWrapped,
    publish: publishOwnCopy,
  });

  /** Gives whether the account's other devices get it, too. */
  async function publishToBoth(
    senderPubkey: string,
    { relayUrls, wrapped }: Delivery,
    signer: EventSigner | undefined,
  ): Promise<boolean> {
    const [, hasOwnCopy] = await Promise.all([
      publishGiftWraps(relayUrls, wrapped.recipientGiftWraps, signer, true),
      publishOwnCopy({ senderPubkey, wrapped }, signer),
    ]);
    return hasOwnCopy;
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
    // What is written to a relay or a key that the recipient has left never arrives.
    const asking = refresh(recipient, isAgain ? 0 : ANSWER_LASTS_MS);
    await withTimeLimit(asking, ANSWER_TIMEOUT_MS).catch(() => {});
    const wrapped = (await findWrapped(message, recipient)) ?? (await wrap(message, recipient, signer));
    const delivery = { recipient, relayUrls: await client.fetchDmRelays(recipient), wrapped };
    const hasOwnCopy = await publishToBoth(senderPubkey, delivery, signer);
    pendingPublishData.delete(id);
    await saved.persistSendState(id);
    if (hasOwnCopy) await saved.forgetWrapped(id);
    else void ownCopies.addLater(id);
    return delivery;
  }

  /** The slowest relays may tell only now that the recipient had another key or other relays: it goes out once more. */
  async function followLateAnswers(
    message: DmMessage,
    { recipient, relayUrls, wrapped }: Delivery,
  ): Promise<void> {
    const { id, senderPubkey } = message;
    await refresh(recipient);
    await client.awaitLateAnswers(recipient);
    const newestUrls = await client.fetchDmRelays(recipient, false);
    const isAtHome = newestUrls.every((url) => relayUrls.includes(url));
    if (isAtHome && (await findWrapped({ ...message, wrapped }, recipient))) return;
    pendingPublishData.set(id, wrapped);
    await saved.persistSendState(id, "sending");
    // Whoever has changed to another account sends it with the next start of this one.
    if (state.account === senderPubkey) await deliverMessage(message);
  }

  /** `onGivenUp` hears why nobody tries any more: relays may refuse the message each time. */
  async function resendMessage(id: string, onGivenUp?: (reason: unknown) => void): Promise<void> {
    const message = await database.getDmMessageById(id);
    if (message) await deliverMessage(message, { isAgain: true, onGivenUp });
  }

  /** Whether it goes out again by itself. */
  function isForAnotherTry(id: string, startMs: number, isAgain: boolean, error: unknown): boolean {
    if (!navigator.onLine || hasJustComeOnline() || hasComeOnlineSince(startMs)) return true;
    if (isTooLarge(error)) return false;
    // Relays can be away while the network is there. Once, and only what nobody is asked to sign a second time.
    return !isAgain && pendingPublishData.has(id);
  }

  /** Nobody should have to look for what was written in a tunnel. */
  async function resendWhenOnline({ id, senderPubkey }: DmMessage): Promise<void> {
    const isWanted = () => state.account === senderPubkey && sendingStatuses.get(id) === "failed";
    do await untilOnline(retryAfterMs);
    while (!navigator.onLine && isWanted());
    if (!isWanted()) return;
    await resendMessage(id).catch((error: unknown) =>
      console.error("[DM] a message to send could not be read:", error),
    );
  }

  /** From now on it waits for its writer, who may have found another way meanwhile: no start sends it by itself. */
  async function giveUp(message: DmMessage): Promise<void> {
    await saved
      .persistSendState(message.id, "failed")
      .catch((error: unknown) => console.error("[DM] the failure could not be stored:", error));
    if (isReaction(message)) listeners.tell("reactionFailed", message);
  }

  /** A new message is stored first, within the same turn. */
  async function deliverMessage(
    message: DmMessage,
    { isAgain = false, store, onGivenUp }: DeliveryOptions = {},
  ): Promise<void> {
    const { id } = message;
    if (delivering.has(id)) return;
    delivering.add(id);
    const startMs = performance.now();
    // Somebody else may be logged in before the message is out.
    const { signer } = client;
    let isWaiting = false;
    let delivery: Delivery | undefined;
    setStatus(id, "sending");
    try {
      const isSent = await runInTurn(getTurnName(id), async () => {
        await store?.();
        const stored = await database.getDmMessageById(id);
        // Another tab has sent it, or its conversation was deleted meanwhile.
        if (!stored?.sendState) return true;
        try {
          delivery = await bringOut(stored, signer, isAgain);
          return true;
        } catch (error) {
          console.error("[DM] failed to deliver message:", error);
          isWaiting = isForAnotherTry(id, startMs, isAgain, error);
          if (isWaiting) return false;
          await giveUp(message);
          if (onGivenUp) onGivenUp(error);
          else if (isTooLarge(error)) listeners.tell("messageTooLarge", message, error);
          return false;
        }
      });
      setStatus(id, isSent ? "sent" : "failed");
      if (isSent) {
        setTimeout(() => sendingStatuses.get(id) === "sent" && setStatus(id, undefined), SENT_SHOWN_MS);
      } else if (isWaiting) void resendWhenOnline(message);
    } catch (error) {
      console.error("[DM] a message to send could not be stored or read:", error);
      setStatus(id, "failed");
    } finally {
      delivering.delete(id);
    }
    if (!delivery) return;
    followLateAnswers(message, delivery).catch((error: unknown) =>
      console.error("[DM] whether a message went to the right place is unknown:", error),
    );
  }

  /** What nobody is sending any more has not arrived, as far as anybody knows. */
  async function readOutcome(id: string): Promise<void> {
    const isUnsent = (await database.getDmMessageById(id))?.sendState !== undefined;
    const status = isUnsent ? "failed" : undefined;
    if (!delivering.has(id) && sendingStatuses.get(id) !== status) setStatus(id, status);
  }

  /** Fails when none of the recipient's relays takes so much, as far as they tell. */
  async function assertFits(rumor: Rumor, recipient: string): Promise<void> {
    if (JSON.stringify(rumor).length < SMALL_RUMOR_LENGTH) return;
    const relayUrls = await client.fetchDmRelays(recipient);
    const maxSize = Math.max(...relayUrls.map((url) => client.pool.getMaxEventSize(url)));
    if (relayUrls.length === 0 || maxSize === Number.POSITIVE_INFINITY) return;
    const size = await giftWrapService.measureGiftWrap(rumor);
    if (size > maxSize) throw new TooLargeError(size);
  }

  async function sendRumor(
    sender: string,
    recipient: string,
    content: string,
    tags: string[][],
    kind: number = AdditionalKind.RUMOR_CHAT,
    replyTo?: ReplyTo,
  ): Promise<DmMessage> {
    const { createdAt, millisecond } = allocateRumorTimestamp();
    const allTags = [...tags, buildMillisecondTag(millisecond)];
    const rumor = giftWrapService.buildRumor(content, sender, recipient, createdAt, allTags, kind);
    await assertFits(rumor, recipient);
    const { replyTo: _, ...record } = createMessageRecord(rumor, sender, recipient);
    const message: DmMessage = { ...record, sendState: "sending", ...(replyTo && { replyTo }) };
    // Other tabs take a stored message that nobody sends for one that an earlier page has left.
    await new Promise<void>((resolve, reject) => {
      const store = async () => {
        const storing = isReaction(message)
          ? saved.saveMessage(message)
          : conversations.storeWritten(sender, recipient, message);
        await storing.then(resolve, reject);
        await storing;
      };
      void deliverMessage(message, { store }).then(() =>
        reject(new Error("The message could not be stored")),
      );
    });
    listeners.tell(isReaction(message) ? "newReaction" : "newMessage", message);
    listeners.tell("dataChanged");
    return message;
  }

  return {
    sendRumor,
    resumeOwnCopies: ownCopies.resume,
    resendMessage,
    getSendingStatus: (id: string): SendingStatus | undefined => sendingStatuses.get(id),

    sendMessage(
      sender: string,
      recipient: string,
      text: string,
      replyTo?: ReplyTo,
      extraTags: string[][] = [],
    ): Promise<DmMessage> {
      const tags = replyTo ? [["e", replyTo.id], ...extraTags] : extraTags;
      return sendRumor(sender, recipient, text, tags, AdditionalKind.RUMOR_CHAT, replyTo);
    },

    sendFileMessage(
      sender: string,
      recipient: string,
      url: string,
      mimeType: string,
      key: Uint8Array,
      nonce: Uint8Array,
      originalHash: string,
      dim?: string,
      size?: number,
      thumbHash?: string,
      replyTo?: ReplyTo,
    ): Promise<DmMessage> {
      const tags = [
        ...(replyTo ? [["e", replyTo.id]] : []),
        ["file-type", mimeType],
        ["encryption-algorithm", "aes-gcm"],
        ["decryption-key", bytesToHex(key)],
        ["decryption-nonce", bytesToHex(nonce)],
        ["ox", originalHash],
        ...(dim ? [["dim", dim]] : []),
        ...(size === undefined ? [] : [["size", String(size)]]),
        ...(thumbHash ? [["thumbhash", thumbHash]] : []),
      ];
      return sendRumor(sender, recipient, url, tags, AdditionalKind.RUMOR_FILE, replyTo);
    },

    /** Fails before anything shows when it can't be written at all. */
    async sendReaction(
      sender: string,
      recipient: string,
      messageId: string,
      content: string,
      emojiTag?: string[],
    ): Promise<DmMessage> {
      getKeypair(sender);
      assertSigner(client.signer);
      await getRecipientKey(recipient);
      const [relayHint = ""] = await client.fetchDmRelays(recipient);
      const tags = [["e", messageId, relayHint], ...(emojiTag ? [emojiTag] : [])];
      return sendRumor(sender, recipient, content, tags, REACTION_KIND);
    },

    /** Finds out about messages that an earlier page has left unsent, or that another tab is sending. */
    async checkUnsent(messages: DmMessage[]): Promise<void> {
      await Promise.all(
        messages.map(async ({ id, sendState }) => {
          const status = sendingStatuses.get(id);
          // Another account was here meanwhile, and with it the status went.
          if (delivering.has(id) && !status) return setStatus(id, "sending");
          if (delivering.has(id) || status === "sent" || status === sendState) return;
          if (!(await isTurnTaken(getTurnName(id)))) return readOutcome(id);
          setStatus(id, "sending");
          runInTurn(getTurnName(id), () => readOutcome(id)).catch((error: unknown) =>
            console.error("[DM] a message to send could not be read:", error),
          );
        }),
      );
    },

    forgetSending(): void {
      sendingStatuses.clear();
      pendingPublishData.clear();
    },
  };
}
