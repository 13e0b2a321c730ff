import type { NostrEvent } from "nostr-tools/core";
import { finalizeEvent, generateSecretKey } from "nostr-tools/pure";
import type { PublishOptions } from "../../providers/contexts/NostrContext.ts";
import type { ClientService } from "../../services/client/clientService.ts";
import { PublishError } from "../../services/client/publishing.ts";
import { type EventSigner, signEventWith } from "../../services/client/signer.ts";
import type { PostDraft, SignedPost } from "../../services/database/records.ts";
import { clearDraftEventCache, type DraftEvent } from "../../services/events/draftEvent.ts";
import { minePow } from "../../services/events/proofOfWork.ts";
import type { ThreadService } from "../../services/threads/threadService.ts";
import { getErrorMessages } from "../../services/util/getErrorMessages.ts";
import { randomString } from "../../services/util/randomString.ts";
import { runInTurn } from "../../services/util/runInTurn.ts";
import { type DraftEntries, getTurnName, isWritten } from "./draftEntries.ts";
import { getWordsHash, type SentPosts } from "./sentPosts.ts";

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
  /** Nobody has asked for this attempt. */
  isSilent: boolean;
}

export interface OutboxDeps {
  entries: DraftEntries;
  sentPosts: SentPosts;
  client: Pick<ClientService, "determineTargetRelays" | "publishEvent" | "awaitQuorum" | "pubkey">;
  threads: Pick<ThreadService, "addRepliesToThread">;
}

/** For relays that want to know who brings an event whose own key is gone. */
function createOneOffSigner(): EventSigner {
  const key = generateSecretKey();
  return { signEvent: async (draft) => finalizeEvent(draft, key) };
}

/**
 * Brings posts to the relays. Each is signed once, and stored before it is first sent, so that whatever sends it again
 * sends the same event. One tab at a time works on an entry.
 */
export function createOutbox({ entries, sentPosts, client, threads }: OutboxDeps) {
  /** The posts that this page is sending, each with what settles when it is done and never fails. */
  const runs = new Map<string, Promise<void>>();
  /** Failed posts that relays may still show. */
  const awaitedIds = new Set<string>();
  const runListeners = new Set<(run: PublishingRun) => void>();
  /** Each only once: where the device forgets nothing, two tabs would hand a post to each other for ever. */
  const takenOverIds = new Set<string>();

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
    for (const listener of runListeners) listener({ id, promise, isSilent });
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

  return {
    /** Whether this page is sending the post. */
    isRunning: (id: string): boolean => runs.has(id),
    takeOver,

    /** Settles when the post has arrived or failed; `listenRuns` tells which. */
    send(request: PostSendRequest): Promise<void> {
      const draft = entries.get(request.id);
      return start(request.id, () => sendRequest(request, draft));
    },

    /** Sends a failed post once more, to the same relays. Resolves once it is on its way. */
    async retry(id: string): Promise<void> {
      const entry = entries.get(id);
      if (entry?.status !== "failed" || runs.has(id) || entries.isAwaited(id)) return;
      const { error, failedAt, isFailureKnown, ...pending } = entry;
      await entries.keepAnyway({ ...pending, status: "pending", updatedAt: Date.now() });
      void startPublish(id);
    },

    /** Goes on with what an earlier page has begun to send for this account. */
    resumePending(pubkey: string): void {
      for (const entry of entries.getAll()) {
        if (entry.pubkey !== pubkey) continue;
        if (entry.status === "failed") awaitReturn(entry);
        else if (entry.status === "pending" && !runs.has(entry.id))
          startPublish(entry.id, { isSilent: true });
      }
    },

    /** Returns what ends the listening. */
    listenRuns(listener: (run: PublishingRun) => void): () => void {
      runListeners.add(listener);
      return () => runListeners.delete(listener);
    },
  };
}
