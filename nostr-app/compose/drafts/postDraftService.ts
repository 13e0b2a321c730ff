import type { NostrEvent } from "nostr-tools/core";
import type { PostDraft, WrittenDraft } from "../../services/database/records.ts";
import { createDeviceStore, type DeviceStore } from "../../services/settings/deviceStore.ts";
import { clientService, indexedDbService, threadService } from "../../services/singletons.ts";
import { isTurnTaken, runInTurn } from "../../services/util/runInTurn.ts";
import { withTimeLimit } from "../../services/util/withTimeLimit.ts";
import { createDraftEntries, type DraftEntriesDeps, getTurnName, isWritten } from "./draftEntries.ts";
import { createOutbox, type OutboxDeps } from "./outbox.ts";
import { createSentPosts } from "./sentPosts.ts";

export interface PostDraftServiceDeps
  extends Omit<DraftEntriesDeps, "isRunning" | "onFree">,
    Pick<OutboxDeps, "client" | "threads"> {
  device: DeviceStore;
}

export type PostDraftService = ReturnType<typeof createPostDraftService>;

/** Who only saves an entry has done so by then; who sends it has not. */
const TURN_LIMIT_MS = 500;

/** Every post from its first saved word until enough relays have it. The outbox brings it there. */
export function createPostDraftService(deps: PostDraftServiceDeps) {
  const { database, channel, client, threads, device } = deps;
  const sentPosts = createSentPosts(device);
  const entries = createDraftEntries({
    database,
    channel,
    isRunning: (id) => outbox.isRunning(id),
    onFree: (id) => outbox.takeOver(id),
  });
  const outbox = createOutbox({ entries, sentPosts, client, threads });
  const { isRunning, send, retry, listenRuns } = outbox;
  /** Kept for the case that the page ends: the user has not asked for these, and doesn't see them before that. */
  const unaskedIds = new Set<string>();
  let loading: Promise<void> | undefined;

  async function load(): Promise<void> {
    try {
      await entries.load();
      for (const entry of entries.getAll()) {
        if (sentPosts.has(entry.id)) await entries.removeAnyway(entry.id);
      }
    } catch (error) {
      console.error("postDraftService.init failed", error);
    }
  }
  function init(): Promise<void> {
    loading ??= load();
    return loading;
  }

  const isBusy = (id: string) => isRunning(id) || entries.isAwaited(id);
  const listShown = (pubkey: string) =>
    entries.getAll().filter((entry) => {
      const isHidden = isWritten(entry) && (isBusy(entry.id) || unaskedIds.has(entry.id));
      return entry.pubkey === pubkey && !isHidden;
    });

  function isTaken(id: string): boolean {
    const entry = entries.get(id);
    return isRunning(id) || sentPosts.has(id) || (entry !== undefined && !isWritten(entry));
  }

  async function isAtWorkElsewhere(id: string): Promise<boolean> {
    let isOurTurn = false;
    const turn = runInTurn(getTurnName(id), async () => {
      isOurTurn = true;
    });
    await withTimeLimit(turn, TURN_LIMIT_MS).catch(() => {});
    if (isOurTurn) return false;
    // A slow device may need as long although nobody is at work.
    const isTaken = await isTurnTaken(getTurnName(id));
    return isTaken && !isOurTurn;
  }

  return {
    init,
    get: entries.get,

    /** Newest first. A draft that is being sent is in nobody's way. */
    list: (pubkey: string, status?: PostDraft["status"]): PostDraft[] =>
      listShown(pubkey)
        .filter((entry) => !status || entry.status === status)
        .toSorted((a, b) => b.updatedAt - a.updatedAt),

    countByStatus(pubkey: string): Record<PostDraft["status"], number> {
      const counts = { draft: 0, pending: 0, failed: 0 };
      for (const { status } of listShown(pubkey)) counts[status] += 1;
      return counts;
    },

    /** The answer to this that somebody has begun, if any. */
    findDraftForParent: (pubkey: string, parent: NostrEvent | string): WrittenDraft | undefined =>
      listShown(pubkey)
        .filter(isWritten)
        .find(({ highlightedText, parentEvent, parentEventCoordinate }) => {
          if (highlightedText) return false;
          return typeof parent === "string"
            ? parentEventCoordinate === parent
            : parentEvent?.id === parent.id;
        }),

    isSent: sentPosts.has,

    /**
     * Whether the id stands for a post that is being sent, was sent or has failed, as far as this tab knows: what is
     * written now is a new post.
     */
    isTaken: (id: string): boolean => isTaken(id) || entries.isAwaited(id),

    /**
     * The same, but asks the other tabs. "busy" is a post that one of them is about to send, though that may fail. One
     * that has failed can be sent again.
     */
    async getState(id: string): Promise<"free" | "busy" | "taken" | "failed"> {
      const isAtWork = isRunning(id) || (await isAtWorkElsewhere(id));
      await entries.refresh(id);
      const status = entries.get(id)?.status;
      if (status === "failed") return "failed";
      if (status === "pending" || sentPosts.has(id)) return "taken";
      return isAtWork ? "busy" : "free";
    },

    /**
     * Gives what is stored: a post on its way is never turned back into a draft. Fails when the device refuses it,
     * unless the draft may stay in this page's memory.
     */
    async saveDraft(draft: WrittenDraft, { canStayInMemory = false } = {}): Promise<PostDraft> {
      const known = entries.get(draft.id);
      if (known && !isWritten(known)) return known;
      unaskedIds.delete(draft.id);
      const now = Date.now();
      const entry = { ...draft, createdAt: known?.createdAt ?? now, updatedAt: now };
      await (canStayInMemory ? entries.keepAnyway(entry) : entries.keep(entry));
      // A pause in writing may have ended meanwhile, and with it the same text was kept unasked.
      unaskedIds.delete(draft.id);
      return entry;
    },

    /** Keeps a text that is still being written, for the case that the page ends. `restore` takes that back. */
    async keepUnasked(draft: WrittenDraft): Promise<void> {
      const known = entries.get(draft.id);
      if (isTaken(draft.id)) return;
      if (!known) unaskedIds.add(draft.id);
      const now = Date.now();
      await entries.keep({ ...draft, createdAt: known?.createdAt ?? now, updatedAt: now });
    },

    /** Puts back what stood under the id before, or nothing, unless the post has been sent meanwhile. */
    async restore(id: string, former: PostDraft | undefined): Promise<void> {
      if (isTaken(id)) return;
      unaskedIds.delete(id);
      if (former) await entries.keep(former);
      else await entries.remove(id);
    },

    /** The user has closed what says that the post has failed. */
    async setFailureKnown(id: string): Promise<void> {
      const entry = entries.get(id);
      if (entry?.status === "failed") await entries.keepAnyway({ ...entry, isFailureKnown: true });
    },

    async delete(id: string): Promise<void> {
      if (!isBusy(id)) await entries.remove(id);
    },

    /** Goes on with what an earlier page has begun to send for this account. */
    async resumePending(pubkey: string): Promise<void> {
      await init();
      outbox.resumePending(pubkey);
    },

    send,
    retry,

    /** Both return what ends the listening. */
    listen: entries.listen,
    listenRuns,
  };
}

export const postDraftService = createPostDraftService({
  database: indexedDbService,
  client: clientService,
  threads: threadService,
  device: createDeviceStore(),
  channel: new BroadcastChannel("corvane:posts"),
});
