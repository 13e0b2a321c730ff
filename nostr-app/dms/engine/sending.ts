import { bytesToHex } from "@noble/hashes/utils.js";
import { AdditionalKind } from "../../services/constants/kinds.ts";
import type { DmMessage } from "../../services/database/records.ts";
import { isTooLarge } from "../../services/relays/sockets/eventSize.ts";
import { BoundedMap } from "../../services/util/boundedMap.ts";
import { hasComeOnlineSince, hasJustComeOnline } from "../../services/util/online.ts";
import { isTurnTaken, runInTurn } from "../../services/util/runInTurn.ts";
import { untilOnline } from "../../services/util/untilOnline.ts";
import { giftWrapService } from "../wraps/giftWrapService.ts";
import type { Conversations } from "./conversations.ts";
import { createDeliveries, type DeliveriesDeps, type Delivery } from "./deliveries.ts";
import { buildMillisecondTag, createMessageRecord, isReaction, REACTION_KIND } from "./messageRecords.ts";

export type SendingStatus = "sending" | "sent" | "failed";
export type ReplyTo = NonNullable<DmMessage["replyTo"]>;

/** Whoever changes their key or relays each moment must not have a message signed and sent for ever. */
const MAX_MOVES = 3;
/** How long a mark says that a message has gone out. */
const SENT_SHOWN_MS = 3000;
/** A clock that ran this far ahead was wrong; its times are not kept up. */
const MAX_MS_AHEAD = 60_000;

/** One tab at a time sends a message. */
const getTurnName = (messageId: string) => `message ${messageId}`;

/** Each message of this device has a later time than the one before, also within one millisecond. */
function createRumorClock() {
  let lastTimeMs = 0;
  return (): { createdAt: number; millisecond: number } => {
    const now = Date.now();
    lastTimeMs = lastTimeMs - now > MAX_MS_AHEAD ? now : Math.max(now, lastTimeMs + 1);
    return { createdAt: Math.floor(lastTimeMs / 1000), millisecond: lastTimeMs % 1000 };
  };
}

export interface SendingDeps extends DeliveriesDeps {
  conversations: Conversations;
}

interface DeliveryOptions {
  isAgain?: boolean;
  store?: () => Promise<void>;
  onGivenUp?: ((reason: unknown) => void) | undefined;
}

/** Messages, files and reactions that the account sends. */
export function createSending(deps: SendingDeps) {
  const { engine, saved, conversations } = deps;
  const { client, database, listeners, state, retryAfterMs } = engine;
  const deliveries = createDeliveries(deps);
  const sendingStatuses = new BoundedMap<string, SendingStatus>({ maxSize: 1000 });
  /** How often each message has followed its recipient to another key or other relays. */
  const moveCounts = new BoundedMap<string, number>({ maxSize: 1000 });
  const allocateRumorTimestamp = createRumorClock();

  /** By this page. Another tab can be at a message too. */
  const delivering = new Set<string>();

  function setStatus(id: string, status: SendingStatus | undefined): void {
    if (status) sendingStatuses.set(id, status);
    else sendingStatuses.delete(id);
    listeners.tell("sendingStatusChanged");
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
    return !isAgain && deliveries.isWrapped(id);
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
          delivery = await deliveries.bringOut(stored, signer, isAgain);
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
    if (delivery) void sendOnceMore(message, delivery);
  }

  async function sendOnceMore(message: DmMessage, delivery: Delivery): Promise<void> {
    try {
      await deliveries.untilPlacesKnown(message, delivery);
      const moveCount = moveCounts.get(message.id) ?? 0;
      const isMissed = moveCount < MAX_MOVES && (await deliveries.hasMissed(message, delivery));
      if (!isMissed) await deliveries.followOwnDevices(message, delivery);
      // Whoever has changed to another account sends it with the next start of this one.
      else if (state.account === message.senderPubkey) {
        moveCounts.set(message.id, moveCount + 1);
        await deliverMessage(message);
      }
    } catch (error) {
      console.error("[DM] whether a message went to the right place is unknown:", error);
    }
  }

  /** What nobody is sending any more has not arrived, as far as anybody knows. */
  async function readOutcome(id: string): Promise<void> {
    const isUnsent = (await database.getDmMessageById(id))?.sendState !== undefined;
    const status = isUnsent ? "failed" : undefined;
    if (!delivering.has(id) && sendingStatuses.get(id) !== status) setStatus(id, status);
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
    await deliveries.assertFits(rumor, recipient);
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
    resumeOwnCopies: deliveries.resumeOwnCopies,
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
      await deliveries.assertWritable(sender, recipient);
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
      deliveries.forgetWraps();
    },
  };
}
