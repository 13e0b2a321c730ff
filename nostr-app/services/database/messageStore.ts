import { answerTo } from "../util/answerTo.ts";
import { type Database, walk } from "./database.ts";
import type { DmConversation, DmMessage } from "./records.ts";
import { StoreName } from "./stores.ts";

const BY_TIME = "participantsCreatedAtIndex";

export interface MessagePage {
  limit?: number;
  /** Seconds; what was sent at that very time is left out. */
  before?: number;
  after?: number;
}

/** Greater than every key that begins with the participants. */
function getTimeRange(participantsKey: string, { before, after }: MessagePage = {}): IDBKeyRange {
  return IDBKeyRange.bound(
    after === undefined ? [participantsKey] : [participantsKey, after],
    before === undefined ? [participantsKey, []] : [participantsKey, before],
    after !== undefined,
    true,
  );
}

/** Private messages and the conversations that they belong to. */
export function createMessageStore(database: Database) {
  const readConversations = <T>(work: (store: IDBObjectStore) => Promise<T>) =>
    database.read(StoreName.DM_CONVERSATIONS, work);
  const readMessages = <T>(work: (store: IDBObjectStore) => Promise<T>) =>
    database.read(StoreName.DM_MESSAGES, work);

  async function getDmMessages(participantsKey: string, page: MessagePage = {}): Promise<DmMessage[]> {
    const { limit = 50 } = page;
    return readMessages(async (store) => {
      const messages: DmMessage[] = [];
      const newestFirst = store.index(BY_TIME).openCursor(getTimeRange(participantsKey, page), "prev");
      await walk(newestFirst, ({ value }) => {
        const message: DmMessage = value;
        // Many clients date in whole seconds: what shares one must not be cut apart, or the next page skips the rest.
        const isOver = messages.length >= limit && messages.at(-1)?.createdAt !== message.createdAt;
        if (!isOver) messages.push(message);
        return !isOver;
      });
      return messages.reverse();
    });
  }

  return {
    getDmMessages,

    async putDmConversation(conversation: DmConversation): Promise<void> {
      await database.write(StoreName.DM_CONVERSATIONS, (store) => answerTo(store.put(conversation)));
    },

    async getDmConversation(key: string): Promise<DmConversation | null> {
      return (await readConversations((store) => answerTo(store.get(key)))) ?? null;
    },

    async deleteDmConversation(key: string): Promise<void> {
      await database.write(StoreName.DM_CONVERSATIONS, (store) => answerTo(store.delete(key)));
    },

    /** The one with the newest message first. */
    async getAllDmConversations(pubkey: string): Promise<DmConversation[]> {
      const range = IDBKeyRange.bound(`${pubkey}:`, `${pubkey};`, false, true);
      const conversations: DmConversation[] = await readConversations((store) =>
        answerTo(store.getAll(range)),
      );
      return conversations.sort((a, b) => b.lastMessageAt - a.lastMessageAt);
    },

    async putDmMessage(message: DmMessage): Promise<void> {
      await database.write(StoreName.DM_MESSAGES, (store) => answerTo(store.put(message)));
    },

    /**
     * Lets `change` see what is stored under each id, and stores what it gives; nothing leaves the record as it is. All
     * in one step, so that nobody else writes in between.
     */
    async changeDmMessages(
      ids: string[],
      change: (id: string, stored: DmMessage | undefined) => DmMessage | undefined,
    ): Promise<void> {
      if (ids.length === 0) return;
      await database.write(StoreName.DM_MESSAGES, async (store) => {
        await Promise.all(
          ids.map(async (id) => {
            const changed = change(id, await answerTo(store.get(id)));
            if (changed) store.put(changed);
          }),
        );
      });
    },

    async getDmMessageById(id: string): Promise<DmMessage | null> {
      return (await readMessages((store) => answerTo(store.get(id)))) ?? null;
    },

    async hasDmMessages(): Promise<boolean> {
      return (await readMessages((store) => answerTo(store.getAllKeys(null, 1)))).length > 0;
    },

    async getLatestDmMessage(participantsKey: string): Promise<DmMessage | null> {
      return (await getDmMessages(participantsKey, { limit: 1 })).at(-1) ?? null;
    },

    async getAllDmMessagesForAccount(pubkey: string): Promise<DmMessage[]> {
      const messages: DmMessage[] = await readMessages((store) => answerTo(store.getAll()));
      return messages.filter(({ participantsKey }) => participantsKey.includes(pubkey));
    },

    async deleteDmMessagesByParticipantsKey(participantsKey: string): Promise<void> {
      await database.write(StoreName.DM_MESSAGES, async (store) => {
        const keys = await answerTo(store.index(BY_TIME).getAllKeys(getTimeRange(participantsKey)));
        for (const key of keys) store.delete(key);
      });
    },
  };
}
