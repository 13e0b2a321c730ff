import type { DmConversation, DmMessage } from "../../services/database/records.ts";
import { runInTurn } from "../../services/util/runInTurn.ts";
import type { Engine } from "./engineState.ts";
import {
  getConversationKey,
  getParticipantsKey,
  getPeerPubkey,
  getRumorTime,
  isReaction,
  REACTION_KIND,
} from "./messageRecords.ts";
import type { SavedMessages } from "./messages.ts";

/** Clocks differ: what came a moment ago may be dated later than now. By more than this it would hide what follows. */
const MAX_SECONDS_AHEAD = 60;
const NEWEST_COUNT = 50;
/** Nobody reads the difference between so many unread messages and more. */
const MAX_COUNTED = 1000;

/** The key of a sender, with the time of the message that told it. */
export interface SenderKey {
  pubkey: string;
  at: number;
}

/** That of the newest message: this device's clock may be ahead of what others write next. */
function getMarkTime(conversation: DmConversation | null): number {
  const now = Date.now() / 1000;
  return Math.min(conversation?.lastMessageAt ?? now, now + MAX_SECONDS_AHEAD);
}

/** Only a newer message changes the key, in whatever order they come. */
function withSenderKey<T extends Pick<DmConversation, "encryptionPubkey" | "encryptionPubkeyAt">>(
  conversation: T,
  key: SenderKey | undefined,
): T {
  const { encryptionPubkey, encryptionPubkeyAt = 0 } = conversation;
  if (!key || (encryptionPubkey && key.at < encryptionPubkeyAt)) return conversation;
  return { ...conversation, encryptionPubkey: key.pubkey, encryptionPubkeyAt: key.at };
}

/** Until when the account has read, as its own message tells. */
const getReadTime = ({ createdAt, readUntil = createdAt }: DmMessage): number => readUntil;

/** Whether it was deleted with the conversation. */
export const isHidden = (
  message: DmMessage,
  conversation: Pick<DmConversation, "deletedAt" | "deletedIds"> | null | undefined,
) =>
  message.createdAt <= (conversation?.deletedAt ?? Number.NEGATIVE_INFINITY) ||
  conversation?.deletedIds?.includes(message.id) === true;

function forgetDeletion({ deletedAt: _at, deletedIds: _ids, ...rest }: DmConversation): DmConversation {
  return rest;
}

/** What the list shows of a message. */
const getPreview = ({ decryptedRumor, verified }: DmMessage) => ({
  lastMessageRumor: decryptedRumor,
  isLastUnproven: verified === false,
});

/** Earlier versions took any date for true. */
const getLastTime = (conversation: DmConversation | null): number =>
  Math.min(conversation?.lastMessageAt ?? 0, Date.now() / 1000);

function findNewest(messages: DmMessage[]): DmMessage | undefined {
  return messages.reduce<DmMessage | undefined>(
    (newest, message) => (newest && newest.createdAt > message.createdAt ? newest : message),
    undefined,
  );
}

export type Conversations = ReturnType<typeof createConversations>;

/** The talks of each account, kept in step with their messages. */
export function createConversations(engine: Engine, saved: SavedMessages) {
  const { database, storage, listeners } = engine;
  let activeConversationKey: string | null = null;

  /**
   * All that reads a conversation and then writes it goes through here, one step after another, also across tabs.
   * `change` gives the new record, or nothing.
   */
  function changeConversation(
    account: string,
    peer: string,
    change: (stored: DmConversation | null) => Promise<DmConversation | undefined>,
  ): Promise<void> {
    const key = getConversationKey(account, peer);
    return runInTurn(`conversation ${key}`, async () => {
      const stored = await database.getDmConversation(key);
      const changed = await change(stored);
      if (changed && changed !== stored) await database.putDmConversation(changed);
    });
  }

  /** Pages of the history and deletions take turns, so that nothing deleted comes back. */
  const inHistoryTurn = <T>(account: string, step: () => Promise<T>) =>
    runInTurn(`messages of ${account}`, step);

  /** The time of the newest message from the other one that this device knows. */
  async function findReadTime(account: string, peer: string, stored: DmConversation | null): Promise<number> {
    const markTime = getMarkTime(stored);
    const recent = await database.getDmMessages(getParticipantsKey(account, peer), { limit: NEWEST_COUNT });
    const theirs = recent.filter((message) => message.senderPubkey === peer && !isReaction(message));
    // Among many others it was not looked for.
    const newestAt = findNewest(theirs)?.createdAt ?? (recent.length < NEWEST_COUNT ? 0 : markTime);
    return Math.min(Math.max(newestAt, storage.getLastReadDmTime(account, peer)), markTime);
  }

  function applyMessage(
    account: string,
    peer: string,
    stored: DmConversation | null,
    message: DmMessage,
    key: SenderKey | undefined,
  ): DmConversation | undefined {
    if (stored && isHidden(message, stored)) return withSenderKey(stored, key);
    const { createdAt, senderPubkey } = message;
    const conversationKey = getConversationKey(account, peer);
    const readAt = storage.getLastReadDmTime(account, peer);
    const isOwn = senderPubkey === account;
    const isUnread = !isOwn && activeConversationKey !== conversationKey && createdAt > readAt;
    const lastMessageAt = getLastTime(stored);
    const isLatest = createdAt >= lastMessageAt;
    const isShown = isLatest && !isReaction(message);
    const isOwnLatest = isShown && isOwn;
    const ownReadAt = getReadTime(message);
    if (isOwnLatest && ownReadAt > readAt) storage.setLastReadDmTime(account, peer, ownReadAt);
    const unreadCount = (stored?.unreadCount ?? 0) + (isUnread ? 1 : 0);
    const changed: DmConversation = {
      ...stored,
      key: conversationKey,
      pubkey: peer,
      lastMessageAt: Math.max(createdAt, lastMessageAt),
      unreadCount: isOwnLatest ? 0 : unreadCount,
      hasReplied: (stored?.hasReplied ?? false) || isOwn,
      deleted: false,
      ...(isShown && getPreview(message)),
    };
    return withSenderKey(changed, key);
  }

  /** The newest messages, and all since the account has last read or written, as far as anybody counts. */
  async function readRecent(account: string, peer: string, after: number): Promise<DmMessage[]> {
    const participants = getParticipantsKey(account, peer);
    const newest = await database.getDmMessages(participants, { after, limit: NEWEST_COUNT });
    const readAt = storage.getLastReadDmTime(account, peer);
    const oldestAt = newest[0]?.createdAt ?? 0;
    const reachesRead =
      newest.length < NEWEST_COUNT ||
      oldestAt <= readAt ||
      newest.some(
        (message) =>
          message.senderPubkey === account && !isReaction(message) && getReadTime(message) >= oldestAt,
      );
    if (reachesRead) return newest;
    return database.getDmMessages(participants, { after: Math.max(after, readAt), limit: MAX_COUNTED });
  }

  async function rebuildConversation(
    account: string,
    peer: string,
    messages: DmMessage[],
    key: SenderKey | undefined,
  ): Promise<void> {
    await changeConversation(account, peer, async (stored) => {
      const recent = await readRecent(account, peer, stored?.deletedAt ?? -1);
      const recentIds = new Set(recent.map(({ id }) => id));
      // The newest ones can all be reactions.
      const others = messages.filter((message) => !recentIds.has(message.id) && !isHidden(message, stored));
      const shown = [...recent, ...others].filter((message) => !isReaction(message));
      const newest = findNewest(shown);
      if (!newest && !stored) return undefined;
      const own = shown.filter(({ senderPubkey }) => senderPubkey === account);
      const ownAt = Math.max(0, ...own.map(getReadTime));
      if (ownAt > storage.getLastReadDmTime(account, peer)) storage.setLastReadDmTime(account, peer, ownAt);
      const readAt = storage.getLastReadDmTime(account, peer);
      const unread = recent.filter(
        (message) => !isReaction(message) && message.senderPubkey !== account && message.createdAt > readAt,
      );
      const isLatest = newest && (!stored?.lastMessageRumor || newest.createdAt >= getLastTime(stored));
      const changed: DmConversation = {
        ...stored,
        key: getConversationKey(account, peer),
        pubkey: peer,
        lastMessageAt: isLatest ? newest.createdAt : getLastTime(stored),
        unreadCount: unread.length,
        hasReplied: (stored?.hasReplied ?? false) || own.length > 0,
        deleted: newest ? false : (stored?.deleted ?? false),
        ...(isLatest && getPreview(newest)),
      };
      return withSenderKey(changed, key);
    });
  }

  async function rebuildConversationsFromMessages(
    account: string,
    messages: DmMessage[],
    senderKeys: ReadonlyMap<string, SenderKey> = new Map(),
  ): Promise<void> {
    const byPeer = new Map<string, DmMessage[]>();
    for (const message of messages) {
      const peer = getPeerPubkey(message, account);
      const theirs = peer && byPeer.get(peer);
      if (theirs) theirs.push(message);
      else if (peer) byPeer.set(peer, [message]);
    }
    await Promise.all(
      Array.from(byPeer, ([peer, theirs]) =>
        rebuildConversation(account, peer, theirs, senderKeys.get(peer)),
      ),
    );
  }

  /** The first message that isn't a reaction is what the list shows. */
  async function fillPreview(account: string, conversation: DmConversation): Promise<DmConversation> {
    const { pubkey: peer, lastMessageRumor } = conversation;
    if (lastMessageRumor && lastMessageRumor.kind !== REACTION_KIND) return conversation;
    let filled = conversation;
    await changeConversation(account, peer, async (stored) => {
      if (!stored || stored.deleted) return undefined;
      const recent = await database.getDmMessages(getParticipantsKey(account, peer), {
        after: stored.deletedAt ?? -1,
      });
      const newest = findNewest(recent.filter((message) => !isReaction(message)));
      if (!newest) return undefined;
      filled = { ...stored, ...getPreview(newest) };
      return filled;
    });
    return filled;
  }

  const isActiveConversation = (account: string, peer: string) =>
    activeConversationKey === getConversationKey(account, peer);

  return {
    rebuildConversationsFromMessages,
    isActiveConversation,

    /** The one with the newest message first. */
    async getConversations(account: string): Promise<DmConversation[]> {
      const conversations = await database.getAllDmConversations(account);
      const shown = conversations.filter(({ deleted }) => !deleted);
      return Promise.all(shown.map((conversation) => fillPreview(account, conversation)));
    },

    getConversation: (account: string, peer: string): Promise<DmConversation | null> =>
      database.getDmConversation(getConversationKey(account, peer)),

    updateConversation: (account: string, peer: string, message: DmMessage, key?: SenderKey): Promise<void> =>
      changeConversation(account, peer, async (stored) => applyMessage(account, peer, stored, message, key)),

    /** One that was written here. What the other one wrote before it may still be on its way, and is news then. */
    storeWritten: (account: string, peer: string, message: DmMessage): Promise<void> =>
      changeConversation(account, peer, async (stored) => {
        const written = { ...message, readUntil: await findReadTime(account, peer, stored) };
        await saved.saveMessage(written);
        return applyMessage(account, peer, stored, written, undefined);
      }),

    /** Only for a conversation that is there. */
    recordSenderKey: (account: string, peer: string, key: SenderKey): Promise<void> =>
      changeConversation(account, peer, async (stored) => (stored ? withSenderKey(stored, key) : undefined)),

    /** Gives whether the message is new. A second copy only tells what it knows besides. */
    async receiveMessage(
      account: string,
      peer: string,
      message: DmMessage,
      key?: SenderKey,
    ): Promise<boolean> {
      let isNew = false;
      await changeConversation(account, peer, async (stored) => {
        if (isHidden(message, stored)) return stored ? withSenderKey(stored, key) : undefined;
        const known = await database.getDmMessageById(message.id);
        await saved.saveMessage(message);
        if (isReaction(message)) {
          isNew = known === null;
          return undefined;
        }
        const knownAt = known && Math.min(known.createdAt, message.createdAt);
        if (knownAt !== null && stored && stored.lastMessageAt >= knownAt) return withSenderKey(stored, key);
        isNew = true;
        return applyMessage(account, peer, stored, message, key);
      });
      return isNew;
    },

    /** Stores a page of the history, and brings its conversations up to date. What was deleted stays so. */
    storeHistory(
      account: string,
      messages: DmMessage[],
      senderKeys: ReadonlyMap<string, SenderKey>,
    ): Promise<void> {
      return inHistoryTurn(account, async () => {
        const conversations = await database.getAllDmConversations(account);
        const byPeer = new Map(conversations.map((conversation) => [conversation.pubkey, conversation]));
        const kept = (await saved.limitTimes(messages)).filter(
          (message) => !isHidden(message, byPeer.get(getPeerPubkey(message, account) ?? "")),
        );
        await saved.saveMessages(kept);
        await rebuildConversationsFromMessages(account, kept, senderKeys);
      });
    },

    /** Stores the messages of a file. Whoever reads one wants to see what it holds, also what was deleted here. */
    storeImported(account: string, messages: DmMessage[]): Promise<void> {
      return inHistoryTurn(account, async () => {
        for (const peer of new Set(messages.map((message) => getPeerPubkey(message, account)))) {
          if (peer)
            await changeConversation(account, peer, async (stored) =>
              stored ? forgetDeletion(stored) : undefined,
            );
        }
        const limited = await saved.limitTimes(messages);
        await saved.addMessages(limited);
        await rebuildConversationsFromMessages(account, limited);
      });
    },

    async markConversationAsRead(account: string, peer: string): Promise<void> {
      let wasUnread = false;
      await changeConversation(account, peer, async (stored) => {
        storage.setLastReadDmTime(account, peer, await findReadTime(account, peer, stored));
        if (!stored || stored.unreadCount === 0) return undefined;
        wasUnread = true;
        return { ...stored, unreadCount: 0 };
      });
      if (wasUnread) listeners.tell("dataChanged");
    },

    setActiveConversation(account: string, peer: string): void {
      activeConversationKey = getConversationKey(account, peer);
    },
    clearActiveConversation(account: string, peer: string): void {
      if (isActiveConversation(account, peer)) activeConversationKey = null;
    },
    forgetActiveConversation(): void {
      activeConversationKey = null;
    },

    /** Removes all messages so far from this device, for good; later ones begin the conversation anew. */
    async deleteConversation(account: string, peer: string): Promise<void> {
      const isShared = peer !== account && storage.getAccounts().some(({ pubkey }) => pubkey === peer);
      await inHistoryTurn(account, () =>
        changeConversation(account, peer, async (stored) => {
          if (!stored) return undefined;
          const { lastMessageRumor: _, isLastUnproven: _mark, ...rest } = stored;
          const deletedAt = getMarkTime(stored);
          const messages = await database.getDmMessages(getParticipantsKey(account, peer), {
            after: stored.deletedAt ?? -1,
            limit: MAX_COUNTED,
          });
          // Relays bring them again, and nothing else tells then that they are old.
          const ahead = messages.filter(({ decryptedRumor }) => getRumorTime(decryptedRumor) > deletedAt);
          const deletedIds = [...(stored.deletedIds ?? []), ...ahead.map(({ id }) => id)];
          const deleted = {
            ...rest,
            deleted: true,
            deletedAt,
            deletedIds,
            unreadCount: 0,
            hasReplied: false,
          };
          // First what hides them: the next synchronisation would bring them back.
          await database.putDmConversation(deleted);
          // Another account of this device still needs its side of the talk.
          if (!isShared) await database.deleteDmMessagesByParticipantsKey(getParticipantsKey(account, peer));
          return undefined;
        }),
      );
      listeners.tell("dataChanged");
    },
  };
}
