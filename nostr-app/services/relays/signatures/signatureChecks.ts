import type { NostrEvent } from "nostr-tools/core";
import { Zap, ZapRequest } from "nostr-tools/kinds";
import { BoundedMap } from "../../util/boundedMap.ts";
import { initSignatureVerifier, isEvent, verifyEvent } from "./signatureVerifier.ts";
import { countPreparedWorkers, startSignatureWorker } from "./startSignatureWorker.ts";

/** A worker checks so many in some ten milliseconds, and the page handles as many in one go. */
const BATCH_SIZE = 32;
/** The next batch lies ready when the page is too busy to hand out a new one. */
const BATCHES_PER_WORKER = 2;
const KNOWN_EVENTS_SIZE = 5000;

interface Check {
  event: NostrEvent;
  finish(isGenuine: boolean): void;
}

interface Helper {
  worker: Worker;
  isReady: boolean;
  batches: Check[][];
}

function isSameTag(one: string[], other: string[] | undefined): boolean {
  return one.length === other?.length && one.every((value, position) => value === other[position]);
}

function isSameEvent(one: NostrEvent, other: NostrEvent): boolean {
  return (
    one.sig === other.sig &&
    one.id === other.id &&
    one.pubkey === other.pubkey &&
    one.created_at === other.created_at &&
    one.kind === other.kind &&
    one.content === other.content &&
    Array.isArray(other.tags) &&
    one.tags.length === other.tags.length &&
    one.tags.every((tag, position) => isSameTag(tag, other.tags[position]))
  );
}

/** Characters. Payers send their requests within an address, and no server takes one of this length. */
const MAX_REQUEST_LENGTH = 20_000;

/** The request that a zap receipt carries. Anybody can have written it: brackets without end take long to read. */
export function readEnclosedRequest({ tags }: Pick<NostrEvent, "tags">): NostrEvent | undefined {
  const text = tags.findLast(([name]) => name === "description")?.[1] ?? "";
  if (text.length > MAX_REQUEST_LENGTH) return undefined;
  try {
    const request: unknown = JSON.parse(text);
    return isEvent(request) && request.kind === ZapRequest ? request : undefined;
  } catch {
    return undefined;
  }
}

export interface SignatureChecksOptions {
  startWorker?: () => Worker;
  maxWorkers?: number;
}

/**
 * Checks the signatures of events in several workers. Until the first of them is ready, and where none can be
 * started, the page does it itself, one event at a time.
 */
export class SignatureChecks {
  readonly #startWorker: () => Worker;
  /** Genuine ones by their ids. */
  readonly #known = new BoundedMap<string, NostrEvent>({ maxSize: KNOWN_EVENTS_SIZE });
  readonly #running = new Map<string, { event: NostrEvent; verdict: Promise<boolean> }>();
  #maxWorkers: number;
  #helpers: Helper[] = [];
  #waiting: Check[] = [];
  #isHelping = false;

  constructor(options: SignatureChecksOptions = {}) {
    this.#startWorker = options.startWorker ?? startSignatureWorker;
    const cores = globalThis.navigator?.hardwareConcurrency ?? 2;
    this.#maxWorkers = options.maxWorkers ?? Math.min(Math.max(cores - 1, 1), 4);
  }

  /** Gives the event when it is genuine: the very copy that was checked first, when several relays sent it. */
  async check(event: NostrEvent): Promise<NostrEvent | undefined> {
    const known = this.#known.get(event.id);
    if (known && isSameEvent(known, event)) return known;
    const running = this.#running.get(event.id);
    if (running && isSameEvent(running.event, event))
      return (await running.verdict) ? running.event : undefined;

    const verdict = this.#checkAnew(event);
    const check = { event, verdict };
    this.#running.set(event.id, check);
    const isGenuine = await verdict;
    if (this.#running.get(event.id) === check) this.#running.delete(event.id);
    if (!isGenuine) return undefined;
    this.#known.set(event.id, event);
    return event;
  }

  async #checkAnew(event: NostrEvent): Promise<boolean> {
    const verdict = new Promise<boolean>((finish) => this.#waiting.push({ event, finish }));
    // What is to be checked at the same moment goes out together.
    if (this.#waiting.length === 1) queueMicrotask(() => this.#handOut());
    const isGenuine = await verdict;
    // Whoever gets a receipt, from whichever relay, asks at once who has sent the money.
    if (isGenuine && event.kind === Zap) await this.checkRequests([event]);
    return isGenuine;
  }

  /**
   * Checks the requests that zap receipts among these events carry: whoever draws a receipt asks at once who has sent the
   * money.
   */
  async checkRequests(events: NostrEvent[]): Promise<void> {
    const requests = events.flatMap((event) => (event.kind === Zap && readEnclosedRequest(event)) || []);
    await Promise.all(requests.map((request) => this.check(request)));
  }

  /** The same for who can't wait. It costs the page a moment, unless the event was checked before. */
  checkAtOnce(event: NostrEvent): boolean {
    const known = this.#known.get(event.id);
    if (known && isSameEvent(known, event)) return true;
    if (!verifyEvent(event)) return false;
    this.#known.set(event.id, event);
    return true;
  }

  /** Starts the first worker, so that it is ready when the first events come. */
  prepare(): void {
    if (this.#helpers.length > 0) return;
    for (let count = Math.max(countPreparedWorkers(), 1); count > 0; count--) this.#addHelper();
  }

  #addHelper(): void {
    if (this.#helpers.length >= this.#maxWorkers) return;
    try {
      const helper: Helper = { worker: this.#startWorker(), isReady: false, batches: [] };
      helper.worker.addEventListener("message", ({ data }: MessageEvent<boolean[]>) => {
        helper.isReady = true;
        this.#finishBatch(helper.batches.shift() ?? [], data);
        this.#handOut();
      });
      helper.worker.addEventListener("error", (event) => {
        event.preventDefault();
        this.#dismiss(helper);
      });
      // Answered as soon as it is ready, which it may be already.
      helper.batches.push([]);
      helper.worker.postMessage([]);
      this.#helpers.push(helper);
    } catch {
      this.#stopHiring();
    }
  }

  #finishBatch(batch: Check[], verdicts: boolean[]): void {
    for (const [position, { finish }] of batch.entries()) finish(verdicts[position] ?? false);
  }

  #dismiss(helper: Helper): void {
    helper.worker.terminate();
    this.#helpers = this.#helpers.filter((other) => other !== helper);
    this.#waiting.unshift(...helper.batches.flat());
    this.#stopHiring();
    this.#handOut();
  }

  /** What has failed once would fail again. */
  #stopHiring(): void {
    this.#maxWorkers = this.#helpers.length;
  }

  #handOut(): void {
    const ready = this.#helpers.filter(({ isReady }) => isReady);
    // A few are soonest done when everybody takes some.
    const batchSize = Math.min(Math.ceil(this.#waiting.length / ready.length), BATCH_SIZE);
    for (let batchCount = 0; batchCount < BATCHES_PER_WORKER; batchCount++) {
      for (const helper of ready) {
        if (helper.batches.length > batchCount || this.#waiting.length === 0) continue;
        const batch = this.#waiting.splice(0, batchSize);
        helper.batches.push(batch);
        helper.worker.postMessage(batch.map(({ event }) => JSON.stringify(event)));
      }
    }
    if (this.#waiting.length === 0) return;
    const isOneStarting = this.#helpers.some(({ isReady }) => !isReady);
    if (!isOneStarting) this.#addHelper();
    if (ready.length === 0) this.#help();
  }

  /** The page takes one check itself, then lets others have their turn. */
  #help(): void {
    if (this.#isHelping) return;
    this.#isHelping = true;
    if (this.#maxWorkers === 0) initSignatureVerifier();
    setTimeout(() => {
      this.#isHelping = false;
      const check = this.#waiting.shift();
      check?.finish(verifyEvent(check.event));
      this.#handOut();
    });
  }
}

/** Those of the page, for events from wherever they come. */
export const sharedSignatureChecks = new SignatureChecks();
