import type { DmMessage, WrappedMessage } from "../../services/database/records.ts";
import type { Engine } from "./engineState.ts";
import { getMessagePreview } from "./messageRecords.ts";

export type SavedMessages = ReturnType<typeof createSavedMessages>;

/** A copy from the relays must take nothing from what is known here: that the sender is proven, how the sending went. */
function mergeMessage(message: DmMessage, stored: DmMessage | undefined): DmMessage {
  if (!stored) return message;
  const { verified, sendState, wrapped, ...merged } = message;
  const known = stored.verified === false ? verified : stored.verified;
  return {
    ...merged,
    // Of the one that came first: a time that was limited would grow with each copy.
    createdAt: Math.min(message.createdAt, stored.createdAt),
    ...(known !== undefined && { verified: known }),
    ...(stored.sendState && { sendState: stored.sendState }),
    ...(stored.wrapped && { wrapped: stored.wrapped }),
    ...(stored.readUntil !== undefined && { readUntil: stored.readUntil }),
  };
}

/** The messages that this device holds. */
export function createSavedMessages({ database }: Pick<Engine, "database">) {
  function saveMessages(messages: DmMessage[]): Promise<void> {
    const byId = new Map(messages.map((message) => [message.id, message]));
    return database.changeDmMessages([...byId.keys()], (id, stored) => {
      const message = byId.get(id);
      return message && mergeMessage(message, stored);
    });
  }

  /**
   * Anybody can write any date on a message. None is later than its arrival, also after that date has come, so that it
   * neither stays on top nor is new again and again; those that come together keep their order.
   */
  async function limitTimes(messages: DmMessage[]): Promise<DmMessage[]> {
    const now = Date.now() / 1000;
    const ahead = messages
      .filter(({ createdAt }) => createdAt > now)
      .toSorted((one, other) => one.createdAt - other.createdAt);
    const arrivals = new Map(
      ahead.map(({ id }, position) => [id, now - (ahead.length - 1 - position) / 1000]),
    );
    return Promise.all(
      messages.map(async (message) => {
        const { id, createdAt } = message;
        const stored = await database.getDmMessageById(id);
        return {
          ...message,
          createdAt: Math.min(stored?.createdAt ?? createdAt, arrivals.get(id) ?? createdAt),
        };
      }),
    );
  }

  return {
    limitTimes,
    saveMessages,
    saveMessage: (message: DmMessage) => saveMessages([message]),

    /** What is stored already stays as it is. */
    async addMessages(messages: DmMessage[]): Promise<void> {
      const byId = new Map(messages.map((message) => [message.id, message]));
      await database.changeDmMessages([...byId.keys()], (id, stored) => (stored ? undefined : byId.get(id)));
    },

    /** Without a state the message has arrived. Its wraps stay until the account's own relays have theirs. */
    persistSendState(id: string, sendState?: DmMessage["sendState"]): Promise<void> {
      return database.changeDmMessages([id], (_, stored) => {
        if (!stored || stored.sendState === sendState) return undefined;
        const { sendState: _old, ...message } = stored;
        return { ...message, ...(sendState && { sendState }) };
      });
    },

    forgetWrapped(id: string): Promise<void> {
      return database.changeDmMessages([id], (_, stored) => {
        if (!stored?.wrapped) return undefined;
        const { wrapped: _old, ...message } = stored;
        return message;
      });
    },

    persistWrapped(id: string, wrapped: WrappedMessage): Promise<void> {
      return database.changeDmMessages([id], (_, stored) => stored?.sendState && { ...stored, wrapped });
    },

    /** Fills in what the message answers, once that is known here. */
    async resolveReplyTo(message: DmMessage): Promise<DmMessage> {
      const { replyTo } = message;
      if (!replyTo || (replyTo.content && replyTo.senderPubkey)) return message;
      const answered = await database.getDmMessageById(replyTo.id);
      // An id says nothing about who may read: a quote never brings in another talk.
      if (answered?.participantsKey !== message.participantsKey) return message;
      const { id, senderPubkey, decryptedRumor } = answered;
      return {
        ...message,
        replyTo: { id, content: getMessagePreview(answered), senderPubkey, tags: decryptedRumor.tags },
      };
    },
  };
}
