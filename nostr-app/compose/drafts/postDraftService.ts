import type { NostrEvent } from "nostr-tools/core";
import { finalizeEvent, generateSecretKey } from "nostr-tools/pure";
import type { PublishOptions } from "../../providers/contexts/NostrContext.ts";
import type { ClientService } from "../../services/client/clientService.ts";
import { PublishError } from "../../services/client/publishing.ts";
import { type EventSigner, signEventWith } from "../../services/client/signer.ts";
import type { PostDraft, SignedPost, WrittenDraft } from "../../services/database/records.ts";
import { clearDraftEventCache, type DraftEvent } from "../../services/events/draftEvent.ts";
import { minePow } from "../../services/events/proofOfWork.ts";
import { createDeviceStore, type DeviceStore } from "../../services/settings/deviceStore.ts";
import { clientService, indexedDbService, threadService } from "../../services/singletons.ts";
import type { ThreadService } from "../../services/threads/threadService.ts";
import { getErrorMessages } from "../../services/util/getErrorMessages.ts";
import { randomString } from "../../services/util/randomString.ts";
import { runInTurn } from "../../services/util/runInTurn.ts";
import { withTimeLimit } from "../../services/util/withTimeLimit.ts";
import { createDraftEntries, type DraftEntriesDeps, getTurnName } from "./draftEntries.ts";
import { createSentPosts, getWordsHash } from "./sentPosts.ts";

/** What the composer hands over once somebody has pressed "Post". */
export interface PostSendRequest {
  id: string;
  /** Who signs. */
  pubkey: string;
  /** In whose box the post lies until relays have it. */
  ownerPubkey?: string | undefined;
  signer: EventSigner;
  draftEvent: DraftEvent;
  minPow: number;
  publishOptions: PublishOptions;
  parentEvent?: NostrEvent | undefined;
  parentEventCoordinate?: string | undefined;
  highlightedText?: string | undefined;
}

/** A post on its way to the relays. */
export interface PublishingRun {
  id: string;
  /** Fails when the post does. */
  promise: Promise<void>;
}

export interface PostDraftServiceDeps extends Omit<DraftEntriesDeps, "isRunning" | "onFree"> {
  client: Pick<ClientService, "determineTargetRelays" | "publishEvent" | "awaitQuorum" | "pubkey">;
  threads: Pick<ThreadService, "addRepliesToThread">;
  device: DeviceStore;
}

export type PostDraftService = ReturnType<typeof createPostDraftService>;

/** Who only saves an entry has done so by then; who sends it has not. */
const TURN_LIMIT_MS = 500;

const isWritten = (entry: PostDraft): entry is WrittenDraft => entry.status === "draft";

/** For relays that want to know who brings an event whose own key is gone. */
function createOneOffSigner(): EventSigner {
  const key = generateSecretKey();
  return { signEvent: async (draft) => finalizeEvent(draft, key) };
}

/**
 * Every post from its first saved word until enough relays have it. It is signed once, and stored before it is first
 * sent, so that whatever sends it again sends the same event. One tab at a time works on an entry.
 */
export function createPostDraftService(deps: PostDraftServiceDeps) {
  const { database, channel, client, threads, device } = deps;
  const sentPosts = createSentPosts(device);
  /** The posts that this page is sending, each with what settles when it is done and never fails. */
  const runs = new Map<string, Promise<void>>();
  /** Failed posts that relays may still show. */
  const awaitedIds = new Set<string>();
  const runListeners = new Set<(run: PublishingRun) => void>();
  const entries = createDraftEntries({
    database,
    channel,
    isRunning: (id) => runs.has(id),
    onFree: takeOver,
  });
  /** Each only once: where the device forgets nothing, two tabs would hand a post to each other for ever. */
  const takenOverIds = new Set<string>();
  /** Kept for the case that the page ends: the user has not asked for these, and doesn't see them before that. */
  const unaskedIds = new Set<string>();
  let loading: Promise<void> | undefined;

  async function handleSent(entry: SignedPost): Promise<void> {
    sentPosts.add(entry.id, entry.signedEvent);
    // A copy that stays on the device is found among the sent posts at the next start.
    await entries.removeAnyway(entry.id);
    threads.addRepliesToThread([entry.signedEvent]);
  }

  /** Relays can have a post that is called failed: their answers got lost. */
  function awaitReturn({ id, signedEvent, targetRelays }: SignedPost): void {
    if (awaitedIds.has(signedEvent.id)) return;
    awaitedIds.add(signedEvent.id);
    client.awaitQuorum(targetRelays, signedEvent.id, () => {
      awaitedIds.delete(signedEvent.id);
      const entry = entries.get(id);
      // Who is sending it again hears of it there.
      if (entry?.status === "failed" && entry.signedEvent.id === signedEvent.id) void handleSent(entry);
    });
  }

  async function markFailed(entry: SignedPost, failure: unknown): Promise<void> {
    if (!entries.get(entry.id)) return;
    const now = Date.now();
    const failed: SignedPost = {
      ...entry,
      status: "failed",
      error: getErrorMessages(failure).join("\n"),
      failedAt: now,
      updatedAt: now,
      mayBeOut: entry.mayBeOut || (failure instanceof PublishError && failure.mayBeOut),
    };
    await entries.keepAnyway(failed);
    awaitReturn(failed);
  }

  async function publishPending(entry: SignedPost, signer?: EventSigner): Promise<void> {
    const { signedEvent, targetRelays } = entry;
    try {
      if (targetRelays.length === 0) throw new Error("No relays to publish to");
      const isOwn = signedEvent.pubkey === client.pubkey;
      await client.publishEvent(
        targetRelays,
        signedEvent,
        isOwn ? undefined : (signer ?? createOneOffSigner()),
      );
    } catch (error) {
      await markFailed(entry, error);
      throw error;
    }
    await handleSent(entry);
  }

  /** Relays are chosen and the event is signed only here; from then on both stay as they are. */
  async function sign(request: PostSendRequest): Promise<SignedPost> {
    const { id, pubkey, ownerPubkey, signer, draftEvent, minPow, publishOptions } = request;
    const unsigned = { ...structuredClone(draftEvent), pubkey };
    const targetRelays = await client.determineTargetRelays({ ...unsigned, id: "", sig: "" }, publishOptions);
    const signedEvent = await signEventWith(signer, minPow > 0 ? await minePow(unsigned, minPow) : unsigned);
    if (signedEvent.pubkey !== pubkey) throw new Error("The signer works for another account now");
    clearDraftEventCache(draftEvent);
    const now = Date.now();
    return {
      id,
      pubkey: ownerPubkey ?? pubkey,
      status: "pending",
      createdAt: entries.get(id)?.createdAt ?? now,
      updatedAt: now,
      signedEvent,
      targetRelays,
      parentEvent: request.parentEvent,
      parentEventCoordinate: request.parentEventCoordinate,
      highlightedText: request.highlightedText,
    };
  }

  /** The entry as it is now that it is this tab's turn, or "sent". */
  async function lookAgain(id: string): Promise<PostDraft | "sent" | undefined> {
    if (!sentPosts.has(id)) {
      await entries.refresh(id);
      return entries.get(id);
    }
    await entries.removeAnyway(id);
    return "sent";
  }

  /** Ends with what another tab has made of the post. */
  async function settle(known: SignedPost | "sent", signer?: EventSigner): Promise<void> {
    if (known === "sent") return;
    if (known.status === "failed") throw new Error(known.error);
    await publishPending(known, signer);
  }

  /** For a draft whose id stands for another tab's post now. */
  async function signAsAnother(request: PostSendRequest, draft: PostDraft | undefined): Promise<SignedPost> {
    const id = randomString();
    try {
      return await sign({ ...request, id });
    } catch (error) {
      if (draft && isWritten(draft)) await entries.keepAnyway({ ...draft, id });
      throw error;
    }
  }

  async function sendRequest(request: PostSendRequest, draft: PostDraft | undefined): Promise<void> {
    const { id, draftEvent, signer } = request;
    const known = await lookAgain(id);
    const isFree = known === undefined || (known !== "sent" && isWritten(known));
    if (!isFree) {
      const isSame =
        known === "sent"
          ? sentPosts.hasWords(id, draftEvent)
          : getWordsHash(known.signedEvent) === getWordsHash(draftEvent);
      if (isSame) return settle(known, signer);
    }
    // Other words than those that another tab was faster with are another post.
    const pending = await (isFree ? sign(request) : signAsAnother(request, draft));
    await entries.keepAnyway(pending);
    await publishPending(pending, signer);
  }

  function start(id: string, step: () => Promise<void>, { isSilent = false } = {}): Promise<void> {
    const running = runs.get(id);
    if (running) return running;
    const promise = runInTurn(getTurnName(id), step);
    const end = () => {
      runs.delete(id);
      entries.announce(id);
    };
    const run = promise.then(end, end);
    runs.set(id, run);
    entries.announce(id);
    if (!isSilent) for (const listener of runListeners) listener({ id, promise });
    return run;
  }

  /** Sends again what was signed before. */
  function startPublish(id: string, options?: { isSilent: boolean }): Promise<void> {
    const publishAgain = async () => {
      const known = await lookAgain(id);
      if (!known || (known !== "sent" && isWritten(known))) throw new Error("The post has left the queue");
      // An earlier page may have sent it, and has not heard the answer.
      const wasInterrupted = known !== "sent" && known.status === "pending" && options?.isSilent;
      await settle(wasInterrupted ? { ...known, mayBeOut: true } : known);
    };
    return start(id, publishAgain, options);
  }

  /** Ends what another tab had begun to send when it was closed. */
  function takeOver(id: string): void {
    const entry = entries.get(id);
    const isLeft = entry?.status === "pending" && entry.pubkey === client.pubkey && !takenOverIds.has(id);
    if (!isLeft) return;
    takenOverIds.add(id);
    void startPublish(id, { isSilent: true });
  }

  async function load(): Promise<void> {
    try {
      await entries.load();
      for (const entry of entries.getAll()) {
        if (sentPosts.has(entry.id)) await entries.removeAnyway(entry.id);
        else if (entry.status === "failed") awaitReturn(entry);
      }
    } catch (error) {
      console.error("postDraftService.init failed", error);
    }
  }
  function init(): Promise<void> {
    loading ??= load();
    return loading;
  }

  const isBusy = (id: string) => runs.has(id) || entries.isAwaited(id);
  const listShown = (pubkey: string) =>
    entries.getAll().filter((entry) => {
      const isHidden = isWritten(entry) && (isBusy(entry.id) || unaskedIds.has(entry.id));
      return entry.pubkey === pubkey && !isHidden;
    });

  function isTaken(id: string): boolean {
    const entry = entries.get(id);
    return runs.has(id) || sentPosts.has(id) || (entry !== undefined && !isWritten(entry));
  }

  async function isTurnTaken(id: string): Promise<boolean> {
    let isOurTurn = false;
    const turn = runInTurn(getTurnName(id), async () => {
      isOurTurn = true;
    });
    await withTimeLimit(turn, TURN_LIMIT_MS).catch(() => {});
    return !isOurTurn;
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
      const isAtWork = runs.has(id) || (await isTurnTaken(id));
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

    /** Settles when the post has arrived or failed; `listenRuns` tells which. */
    send(request: PostSendRequest): Promise<void> {
      const draft = entries.get(request.id);
      return start(request.id, () => sendRequest(request, draft));
    },

    /** Sends a failed post once more, to the same relays. Resolves once it is on its way. */
    async retry(id: string): Promise<void> {
      const entry = entries.get(id);
      if (entry?.status !== "failed" || isBusy(id)) return;
      const { error, failedAt, ...pending } = entry;
      await entries.keepAnyway({ ...pending, status: "pending", updatedAt: Date.now() });
      void startPublish(id);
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

    async delete(id: string): Promise<void> {
      if (!isBusy(id)) await entries.remove(id);
    },

    /** Goes on with what an earlier page has begun to send for this account. */
    async resumePending(pubkey: string): Promise<void> {
      await init();
      for (const { id, status, pubkey: owner } of entries.getAll()) {
        if (owner === pubkey && status === "pending" && !runs.has(id)) startPublish(id, { isSilent: true });
      }
    },

    /** Both return what ends the listening. */
    listen: entries.listen,
    listenRuns(listener: (run: PublishingRun) => void): () => void {
      runListeners.add(listener);
      return () => runListeners.delete(listener);
    },
  };
}

export const postDraftService = createPostDraftService({
  database: indexedDbService,
  client: clientService,
  threads: threadService,
  device: createDeviceStore(),
  channel: new BroadcastChannel("corvane:posts"),
});
