import type { NostrEvent } from "nostr-tools/core";
import { BoundedMap } from "../../util/boundedMap.ts";
import { initSignatureVerifier, verifyEvent } from "./signatureVerifier.ts";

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

function startWorker(): Worker {
  return new Worker(new URL("./signatureWorker.ts", import.meta.url), { type: "module", name: "signatures" });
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
    this.#startWorker = options.startWorker ?? startWorker;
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

    const verdict = new Promise<boolean>((finish) => this.#waiting.push({ event, finish }));
    const check = { event, verdict };
    this.#running.set(event.id, check);
    this.#handOut();
    const isGenuine = await verdict;
    if (this.#running.get(event.id) === check) this.#running.delete(event.id);
    if (!isGenuine) return undefined;
    this.#known.set(event.id, event);
    return event;
  }

  /** Starts the first worker, so that it is ready when the first events come. */
  prepare(): void {
    if (this.#helpers.length === 0) this.#addHelper();
  }

  #addHelper(): void {
    if (this.#helpers.length >= this.#maxWorkers) return;
    try {
      const helper: Helper = { worker: this.#startWorker(), isReady: false, batches: [] };
      helper.worker.addEventListener("message", ({ data }: MessageEvent<"ready" | boolean[]>) => {
        if (data === "ready") helper.isReady = true;
        else this.#finishBatch(helper.batches.shift() ?? [], data);
        this.#handOut();
      });
      helper.worker.addEventListener("error", (event) => {
        event.preventDefault();
        this.#dismiss(helper);
      });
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
    if (this.#maxWorkers === 0) initSignatureVerifier();
  }

  #handOut(): void {
    for (const helper of this.#helpers) {
      while (helper.isReady && helper.batches.length < BATCHES_PER_WORKER && this.#waiting.length > 0) {
        const batch = this.#waiting.splice(0, BATCH_SIZE);
        helper.batches.push(batch);
        helper.worker.postMessage(batch.map(({ event }) => JSON.stringify(event)));
      }
    }
    if (this.#waiting.length === 0) return;
    const isOneStarting = this.#helpers.some(({ isReady }) => !isReady);
    if (!isOneStarting) this.#addHelper();
    if (!this.#helpers.some(({ isReady }) => isReady)) this.#help();
  }

  /** The page takes one check itself, then lets others have their turn. */
  #help(): void {
    if (this.#isHelping) return;
    this.#isHelping = true;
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
