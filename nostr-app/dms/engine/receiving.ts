/*
 * Turns gift wraps into message records and hands them to the conversations for storing. Live
 * wraps come one by one and tell the listeners, while pages of history are opened together, freed
 * of double copies and stored in one go. Both ways share `readWrap`, which drops forgeries and
 * what is no message before it has the sender verified. Imported files skip the unwrapping and
 * keep what they say about their sender. A run can be aborted during any wait, so its signal is
 * checked again before anything is stored or told.
 */
import type { NostrEvent } from "nostr-tools/core";
import { AdditionalKind } from "../../services/constants/kinds.ts";
import type { DmMessage, Rumor } from "../../services/database/records.ts";
import { getTagValues } from "../../services/events/tags.ts";
import { isValidPubkey } from "../../services/events/userIds.ts";
import { openGiftWraps } from "../wraps/openGiftWraps.ts";
import { type UnwrappedGiftWrap, unwrapGiftWrapWithKeys } from "../wraps/unwrapGiftWrap.ts";
import type { AnnouncedKeys } from "./announcedKeys.ts";
import type { Conversations, SenderKey } from "./conversations.ts";
import type { Engine, EngineRun } from "./engineState.ts";
import { createMessageRecord, getPeerPubkey, isFromMe, isReaction, REACTION_KIND } from "./messageRecords.ts";
import type { SavedMessages } from "./messages.ts";

const MESSAGE_KINDS: readonly number[] = [
  AdditionalKind.RUMOR_CHAT,
  AdditionalKind.RUMOR_FILE,
  REACTION_KIND,
];

/**
 * The current key comes first; the retired ones still open wraps that were made for them.
 */
const getPrivkeys = ({ keypair, retiredKeypairs }: EngineRun): Uint8Array[] =>
  [keypair, ...retiredKeypairs].map(({ privkey }) => privkey);

/** Anybody can seal an old-style message and write the account's name on it. */
function isForged({ account, keypair, retiredKeypairs }: EngineRun, unwrapped: UnwrappedGiftWrap): boolean {
  const { sealSignedByIdentity, senderPubkey, senderEncryptionPubkey } = unwrapped;
  // A seal signed by the identity proves its sender, and a foreign name is left to the later
  // verification. Only an unsigned seal that names the account goes on to the key check.
  if (sealSignedByIdentity || !isFromMe(senderPubkey, account, keypair.pubkey)) return false;
  return ![keypair, ...retiredKeypairs].some(({ pubkey }) => pubkey === senderEncryptionPubkey);
}

/** Null for what is no message between the account and somebody else. */
export function createMessageFromUnwrapped(
  account: string,
  ownEncryptionPubkey: string,
  { rumor, senderPubkey }: UnwrappedGiftWrap,
  giftWrap: NostrEvent,
  verified: boolean,
): DmMessage | null {
  if (!MESSAGE_KINDS.includes(rumor.kind)) return null;
  const [recipient, ...others] = getTagValues(rumor, "p");
  // Exactly one recipient: with two `p` tags the message would fit no talk between two, and is
  // dropped.
  if (!recipient || others.length > 0 || !isValidPubkey(recipient)) return null;
  // A sender named by the account's encryption key is stored as the account itself, or its
  // messages would land in another talk.
  const sender = isFromMe(senderPubkey, account, ownEncryptionPubkey) ? account : senderPubkey;
  if (sender !== account && recipient !== account) return null;
  return { ...createMessageRecord(rumor, sender, recipient, giftWrap), verified };
}

/** As a file holds it. */
export interface ExportedMessage extends Rumor {
  /** Its writer still has to send it. */
  sendState?: "failed";
  /** Its sender is only claimed. */
  verified?: false;
}

export type Receiving = ReturnType<typeof createReceiving>;

/** The way from a gift wrap to a stored message. */
export function createReceiving(
  engine: Engine,
  keys: AnnouncedKeys,
  saved: SavedMessages,
  conversations: Conversations,
) {
  const { listeners } = engine;

  async function readWrap(run: EngineRun, unwrapped: UnwrappedGiftWrap, giftWrap: NostrEvent) {
    if (isForged(run, unwrapped)) return null;
    const { account, keypair } = run;
    // Sorts out what is no message before anybody is asked about its sender.
    const message = createMessageFromUnwrapped(account, keypair.pubkey, unwrapped, giftWrap, true);
    if (!message) return null;
    const verified = await keys.determineVerification(unwrapped, account, keypair.pubkey);
    // The record was built as verified only to test its form; the real answer replaces that here,
    // before anything is stored.
    return { message: { ...message, verified }, key: getSenderKey(run, message, unwrapped, verified) };
  }

  function getSenderKey(
    { account }: EngineRun,
    { senderPubkey, createdAt }: DmMessage,
    { senderEncryptionPubkey }: UnwrappedGiftWrap,
    verified: boolean,
  ): SenderKey | undefined {
    // Only a proven sender may tell which key is his, otherwise a false name could redirect the
    // answers to somebody else's key. The account's own key is not learnt this way.
    if (!verified || senderPubkey === account || !isValidPubkey(senderEncryptionPubkey)) return undefined;
    return { pubkey: senderEncryptionPubkey, at: createdAt };
  }

  return {
    tryUnwrap(giftWrap: NostrEvent): UnwrappedGiftWrap | null {
      // Without a run there are no keys, and the result is null as for a wrap that can't be
      // opened.
      const { run } = engine.state;
      return run && unwrapGiftWrapWithKeys(giftWrap, getPrivkeys(run));
    },

    /** One that came live. */
    async receiveGiftWrap(run: EngineRun, giftWrap: NostrEvent): Promise<void> {
      const unwrapped = unwrapGiftWrapWithKeys(giftWrap, getPrivkeys(run));
      const read = unwrapped && (await readWrap(run, unwrapped, giftWrap));
      if (!read || run.signal.aborted) return;
      // The quote is filled in first, then a date ahead of the clock is cut to now. The default
      // only satisfies the type, as one message in gives one out.
      const [message = read.message] = await saved.limitTimes([await saved.resolveReplyTo(read.message)]);
      const peer = getPeerPubkey(message, run.account);
      if (!peer || run.signal.aborted) return;
      const isNew = await conversations.receiveMessage(run.account, peer, message, read.key);
      if (run.signal.aborted) return;
      // A reaction is told by itself and ends here: it raises neither `newMessage` nor
      // `dataChanged`.
      if (isReaction(message)) return listeners.tell("newReaction", message);
      if (isNew) listeners.tell("newMessage", message);
      listeners.tell("dataChanged");
    },

    /** A page of the history. Its conversations are brought up to date once. */
    async processGiftWrapBatch(run: EngineRun, giftWraps: NostrEvent[]): Promise<void> {
      const opened = await openGiftWraps(giftWraps, getPrivkeys(run));
      // Throws where the live way returns quietly, so that the caller can't take an aborted page
      // for a stored one.
      run.signal.throwIfAborted();
      // Each message comes in two forms; the one that its sender has signed says all.
      const copies = new Map<string, { unwrapped: UnwrappedGiftWrap; giftWrap: NostrEvent }>();
      for (const [position, unwrapped] of opened.entries()) {
        // `opened` is matched to the wraps by position, so failed ones must stay in it as null.
        const giftWrap = giftWraps[position];
        if (!unwrapped || !giftWrap) continue;
        // A signed form replaces an unsigned one that came before it, and an unsigned one never
        // replaces what is there. So the order within the page doesn't decide between the two
        // forms.
        if (unwrapped.sealSignedByIdentity || !copies.has(unwrapped.rumor.id)) {
          copies.set(unwrapped.rumor.id, { unwrapped, giftWrap });
        }
      }
      const read = await Promise.all(
        Array.from(copies.values(), ({ unwrapped, giftWrap }) => readWrap(run, unwrapped, giftWrap)),
      );
      run.signal.throwIfAborted();
      const kept = read.filter((found) => found !== null);
      const senderKeys = new Map<string, SenderKey>();
      for (const { message, key } of kept) {
        const known = senderKeys.get(message.senderPubkey);
        // Keeps the newest key of each sender, whatever the order of the page: with keys at 100,
        // 250 and 180, the one at 250 stays.
        if (key && (!known || known.at < key.at)) senderKeys.set(message.senderPubkey, key);
      }
      const messages = kept.map(({ message }) => message);
      const sentCount = messages.filter(({ senderPubkey }) => senderPubkey === run.account).length;
      const unwrapFailedCount = opened.filter((unwrapped) => unwrapped === null).length;
      // Ten wraps of which two don't open, the rest being four messages in two forms each, one of
      // them forged, give 3 messages, 2 unwrap failed and 1 parse failed. Doubles count in neither
      // failure.
      console.info(
        `[DM sync] batch: ${giftWraps.length} events, ${messages.length} messages (${sentCount} sent, ${messages.length - sentCount} received), ${unwrapFailedCount} unwrap failed, ${copies.size - messages.length} parse failed`,
      );
      await conversations.storeHistory(run.account, messages, senderKeys);
    },

    /** Messages of an exported file. Gives how many of them are this account's. */
    async importMessages(account: string, exported: ExportedMessage[]): Promise<number> {
      const messages = exported.flatMap(({ sendState, verified, ...rumor }) => {
        const recipient = getTagValues(rumor, "p")[0];
        const isOwn = rumor.pubkey === account;
        // An empty list makes `flatMap` leave out what has no recipient or belongs to another
        // account.
        if (!recipient || !(isOwn || recipient === account)) return [];
        // No wrap exists for these, so the rumor itself becomes the original event. A failed state
        // is kept only for the account's own messages, since nobody here could send another's
        // again.
        return {
          ...createMessageRecord(rumor, rumor.pubkey, recipient),
          ...(isOwn && sendState && { sendState }),
          ...(verified === false && { verified }),
        };
      });
      await conversations.storeImported(account, messages);
      listeners.tell("dataChanged");
      // Counts what belongs to the account, including messages that were stored here before.
      return messages.length;
    },
  };
}
