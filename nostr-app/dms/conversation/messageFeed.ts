import type { DmMessage } from "../../services/database/records.ts";
import { LatestRun } from "../../services/util/latestRun.ts";
import { createStore } from "../../services/util/store.ts";
import type { DmService } from "../engine/dmService.ts";
import { isGivenUp, isReaction } from "../engine/messageRecords.ts";
import { getReactionTarget, startsGroup } from "./messageGroups.ts";

const PAGE_SIZE = 50;
/** A page that has grown beyond this goes on as another one. */
const MAX_PAGE_SIZE = 100;

/** Messages that are drawn, and given up far out of view, together. Begins with a new group. */
export interface MessagePage {
  /** Stays the same while messages are added. */
  key: string;
  messages: DmMessage[];
  /** Of the page before, for the pause between the two. */
  previous?: DmMessage | undefined;
}

export interface MessageFeedState {
  status: "loading" | "default" | "error";
  /** The oldest first. */
  pages: MessagePage[];
  /** By the id of the message that they answer. */
  reactions: ReadonlyMap<string, DmMessage[]>;
  /** What the other one has written while the user reads further up. */
  pending: DmMessage[];
  hasMore: boolean;
  isLoadingMore: boolean;
}

const EMPTY: MessageFeedState = {
  status: "loading",
  pages: [],
  reactions: new Map(),
  pending: [],
  hasMore: true,
  isLoadingMore: false,
};

function addReactions(
  known: ReadonlyMap<string, DmMessage[]>,
  added: DmMessage[],
): ReadonlyMap<string, DmMessage[]> {
  if (added.length === 0) return known;
  const reactions = new Map(known);
  for (const reaction of added) {
    const target = getReactionTarget(reaction);
    const others = (target && reactions.get(target)) || [];
    if (target && !others.some(({ id }) => id === reaction.id)) reactions.set(target, [...others, reaction]);
  }
  return reactions;
}

/** A record that says the same stays the same object, so that its row is not drawn anew. */
function keepSame(message: DmMessage, known: DmMessage | undefined): DmMessage {
  const isSame =
    known?.verified === message.verified &&
    known?.replyTo?.content === message.replyTo?.content &&
    known?.replyTo?.senderPubkey === message.replyTo?.senderPubkey;
  return known && isSame ? known : message;
}

export type MessageFeed = ReturnType<typeof createMessageFeed>;

/** The messages of one conversation as far as the user has read back, and what arrives meanwhile. */
export function createMessageFeed(
  dms: Pick<DmService, "getMessages" | "getConversation">,
  accountPubkey: string,
  peerPubkey: string,
) {
  const store = createStore(EMPTY);
  const newestReads = new LatestRun();
  /** Counts the lists: a page that was read for an older one has no place any more. */
  let list = 0;
  /** Of the oldest record read, reactions too. */
  let oldestReadAt: number | undefined;
  /** They belong to a group whose beginning is not loaded yet. */
  let held: DmMessage[] = [];
  let isAway = false;
  let isStale = false;
  /** Until when all was deleted, as of the list that shows. */
  let deletedAt = 0;

  const findDeletion = async () => (await dms.getConversation(accountPubkey, peerPubkey))?.deletedAt ?? 0;

  /** A reaction has no place for a warning: one that anybody may have sent, or nobody gets, doesn't show. */
  const takeReactions: typeof addReactions = (known, added) =>
    addReactions(
      known,
      added.filter(
        (reaction) =>
          (reaction.verified !== false || reaction.senderPubkey === accountPubkey) && !isGivenUp(reaction),
      ),
    );

  const listShown = () => store.get().pages.flatMap(({ messages }) => messages);

  /** Reads back until a message is there, or there is no more. */
  async function readPage(before: number | undefined) {
    const reactions: DmMessage[] = [];
    let next = before;
    for (;;) {
      const records = await dms.getMessages(accountPubkey, peerPubkey, {
        limit: PAGE_SIZE,
        ...(next !== undefined && { before: next }),
      });
      const messages = records.filter((record) => !isReaction(record));
      reactions.unshift(...records.filter(isReaction));
      next = records[0]?.createdAt ?? next;
      const hasMore = records.length >= PAGE_SIZE;
      if (messages.length > 0 || !hasMore) return { messages, reactions, hasMore, oldestAt: next };
    }
  }

  /** Cuts a page where its first whole group begins. */
  function createPage(messages: DmMessage[], hasMore: boolean): MessagePage[] {
    const start = hasMore
      ? messages.findIndex((message, at) => at > 0 && startsGroup(message, messages[at - 1]))
      : 0;
    // One long group is cut all the same.
    const cut = Math.max(0, start);
    held = messages.slice(0, cut);
    const [first] = messages.slice(cut);
    return first ? [{ key: first.id, messages: messages.slice(cut), previous: messages[cut - 1] }] : [];
  }

  async function readNewest(): Promise<void> {
    isStale = false;
    try {
      const page = await newestReads.run(async () => {
        const deletion = await findDeletion();
        return { ...(await readPage(undefined)), deletion };
      });
      if (!page) return;
      list += 1;
      deletedAt = page.deletion;
      oldestReadAt = page.oldestAt;
      const known = new Map(listShown().map((message) => [message.id, message]));
      const pendingIds = new Set(store.get().pending.map(({ id }) => id));
      const messages = page.messages
        .filter(({ id }) => !pendingIds.has(id))
        .map((message) => keepSame(message, known.get(message.id)));
      const pages = createPage(messages, page.hasMore);
      const last = store.get().pages.at(-1);
      // The same page with more in it.
      const [first] = pages;
      if (first && last?.messages.some(({ id }) => id === first.key)) first.key = last.key;
      store.set({
        status: "default",
        pages,
        reactions: takeReactions(new Map(), page.reactions),
        hasMore: page.hasMore,
        isLoadingMore: false,
      });
    } catch (error) {
      console.error("Failed to load messages:", error);
      store.set({ status: listShown().length > 0 ? "default" : "error" });
    }
  }

  function append(added: DmMessage[]): void {
    const { pages } = store.get();
    const known = new Set(listShown().map(({ id }) => id));
    const fresh = added.filter(({ id }) => !known.has(id));
    const next = [...pages];
    for (const message of fresh) {
      const last = next.at(-1);
      const previous = last?.messages.at(-1);
      if (last && (last.messages.length < MAX_PAGE_SIZE || !startsGroup(message, previous))) {
        next[next.length - 1] = { ...last, messages: [...last.messages, message] };
      } else next.push({ key: message.id, messages: [message], previous });
    }
    store.set({ pages: fresh.length > 0 ? next : pages, pending: [] });
  }

  return {
    get: store.get,
    listen: store.listen,
    readNewest,

    /** Something stored has changed. Who reads further up keeps his place, unless what he reads was deleted. */
    async refresh(): Promise<void> {
      if (isAway && (await findDeletion().catch(() => 0)) > deletedAt) {
        isAway = false;
        store.set({ pending: [] });
      }
      if (!isAway) return readNewest();
      isStale = true;
      store.set({ hasMore: true });
    },

    /** Whether the user has left the newest messages. */
    setAway(isNowAway: boolean): void {
      if (isNowAway === isAway) return;
      isAway = isNowAway;
      if (isAway) return;
      append(store.get().pending);
      if (isStale) void readNewest();
    },

    async loadOlder(): Promise<void> {
      const { hasMore, isLoadingMore, status } = store.get();
      if (!hasMore || isLoadingMore || status !== "default" || oldestReadAt === undefined) return;
      const current = list;
      store.set({ isLoadingMore: true });
      try {
        const page = await readPage(oldestReadAt);
        if (current !== list) return;
        oldestReadAt = page.oldestAt;
        const shown = new Set(listShown().map(({ id }) => id));
        const older = [...page.messages, ...held].filter(({ id }) => !shown.has(id));
        const { pages, reactions } = store.get();
        const added = createPage(older, page.hasMore);
        const [oldest, ...others] = pages;
        const joined =
          oldest && added.length > 0 ? [{ ...oldest, previous: older.at(-1) }, ...others] : pages;
        store.set({
          pages: [...added, ...joined],
          reactions: takeReactions(reactions, page.reactions),
          hasMore: page.hasMore,
          isLoadingMore: false,
        });
      } catch (error) {
        if (current !== list) return;
        console.error("Failed to load more messages:", error);
        store.set({ isLoadingMore: false });
      }
    },

    /** True when the message is now on view. */
    receive(message: DmMessage): boolean {
      const { pending, status } = store.get();
      // The first page brings it.
      if (status === "loading") return true;
      if (message.senderPubkey === accountPubkey || !isAway) {
        append([...pending, message]);
        return true;
      }
      if (!pending.some(({ id }) => id === message.id) && !listShown().some(({ id }) => id === message.id)) {
        store.set({ pending: [...pending, message] });
      }
      return false;
    },

    receiveReaction(reaction: DmMessage): void {
      store.set({ reactions: takeReactions(store.get().reactions, [reaction]) });
    },

    takeBackReaction({ id }: DmMessage): void {
      const { reactions } = store.get();
      const kept = Array.from(
        reactions,
        ([target, all]) => [target, all.filter((reaction) => reaction.id !== id)] as const,
      );
      store.set({ reactions: new Map(kept) });
    },

    showPending(): void {
      append(store.get().pending);
    },
  };
}
