import { scrollLocks } from "../core/page/scrollLocks.ts";
import { untrack } from "../core/signals.ts";
import { renewRelativeTimeBase } from "../core/utils.ts";
import { ApiError, getRetryDelayMs, isUnanswered, RETRY_AFTER_MS } from "../network/api.ts";
import { StatusStore } from "./statusStore.ts";

/** A reader who has gone further down than this is not taken back to the start of a list. */
const MAX_OFFSET_PX = 200;
const REDRAW_MS = 100;

export interface TrackOptions {
  /** Also refusals reach the caller. */
  passesOnRefusals?: boolean;
  /** Asks for the same once more; without it nothing is repeated. */
  retry?: () => Promise<unknown>;
  /** The answer takes the place of a list that may be read by then. */
  replacesList?: boolean;
}

interface FailedRequest {
  retry: () => Promise<unknown>;
  replacesList: boolean;
  /** Infinity for a refusal: only the reader can want to hear it again. */
  dueMs: number;
  wasUnanswered: boolean;
}

/**
 * Runs loads and keeps their status by request id. What failed in passing is asked for again while somebody follows
 * its status: when the network is back, else after a pause.
 */
export class RequestTracker {
  readonly statusStore = new StatusStore();
  readonly #failed = new Map<string, FailedRequest>();
  /** The run of each id that began last. Only its failure counts: an older one may have asked for something else. */
  readonly #newestRuns = new Map<string, symbol>();
  #timer: ReturnType<typeof setTimeout> | undefined;

  readonly #retryUnanswered = () => {
    // A moment later, so that what the last answer has brought to the screen is there.
    const dueMs = performance.now() + REDRAW_MS;
    for (const request of this.#failed.values()) {
      if (request.wasUnanswered) request.dueMs = Math.min(request.dueMs, dueMs);
    }
    this.#watchTime();
  };

  /** Gives nothing when the server refuses; other failures are also passed on. */
  async run<Result>(
    id: string,
    load: () => Promise<Result>,
    { passesOnRefusals = false, retry, replacesList = false }: TrackOptions = {},
  ): Promise<Result | undefined> {
    const run = Symbol(id);
    const isNewest = () => this.#newestRuns.get(id) === run;
    this.#newestRuns.set(id, run);
    // This request takes its place.
    this.#failed.delete(id);
    this.statusStore.setLoading(id, true);
    try {
      // An effect may call this: what the loader reads is not the effect's business.
      const result = await untrack(load);
      // It is about to be drawn in place of what was read until now.
      if (replacesList && this.statusStore.$statuses.isFollowed(id)) renewRelativeTimeBase();
      // Unless a newer one has ended before.
      if (this.statusStore.getLoading(id)) this.statusStore.setError(id, null);
      return result;
    } catch (error) {
      if (isNewest()) this.statusStore.setError(id, error);
      if (retry && isNewest()) {
        const dueMs = performance.now() + (getRetryDelayMs(error) ?? Number.POSITIVE_INFINITY);
        this.#failed.set(id, { retry, replacesList, dueMs, wasUnanswered: isUnanswered(error) });
        this.#watchTime();
      }
      if (!(error instanceof ApiError) || passesOnRefusals) throw error;
      console.error(`[requests] ${id} was refused`, error);
      return undefined;
    } finally {
      if (isNewest()) this.statusStore.setLoading(id, false);
    }
  }

  /** Asks once more for what has failed, at the reader's wish. */
  async tryAgain(id: string): Promise<void> {
    const request = this.#failed.get(id);
    if (!request) return;
    try {
      await request.retry();
      // Where one gets through again, the others may too.
      if (request.wasUnanswered && !this.#failed.has(id)) this.#retryUnanswered();
    } catch (error) {
      // The status holds it.
      console.warn(`[requests] ${id} has failed again`, error);
    }
  }

  #isWanted(id: string, { replacesList }: FailedRequest): boolean {
    const isBelow = scrollLocks.pageOffset > MAX_OFFSET_PX;
    return this.statusStore.$statuses.isFollowed(id) && !(replacesList && isBelow);
  }

  #retryWhatIsDue(): void {
    const nowMs = performance.now();
    for (const [id, request] of this.#failed) {
      if (request.dueMs > nowMs) continue;
      request.dueMs = nowMs + RETRY_AFTER_MS;
      if (this.#isWanted(id, request)) void this.tryAgain(id);
    }
    this.#watchTime();
  }

  #watchTime(): void {
    clearTimeout(this.#timer);
    const nextMs = Math.min(...[...this.#failed.values()].map(({ dueMs }) => dueMs));
    if (!Number.isFinite(nextMs)) {
      globalThis.removeEventListener?.("online", this.#retryUnanswered);
      return;
    }
    // Whole milliseconds, and never a moment too early.
    const delayMs = Math.ceil(nextMs - performance.now()) + 1;
    this.#timer = setTimeout(() => this.#retryWhatIsDue(), delayMs);
    globalThis.addEventListener?.("online", this.#retryUnanswered);
  }
}
