import type { NostrEvent } from "nostr-tools/core";
import { withTimeLimit } from "../../services/util/withTimeLimit.ts";
import { type UnwrappedGiftWrap, unwrapGiftWrapWithKeys } from "./unwrapGiftWrap.ts";
import type { WrapAnswer, WrapWork } from "./wrapWork.ts";

/** Opening a wrap takes some milliseconds: so many are one short step. */
const BATCH_SIZE = 40;
/** Fewer are opened before a worker has started. */
const WORTH_A_WORKER = 8;
const MAX_WORKERS = 4;
/** A worker that is silent for longer has died without a word. */
const WORKER_TIME_LIMIT_MS = 20_000;

function listenTo(worker: Worker): Promise<WrapAnswer> {
  return new Promise((resolve, reject) => {
    const ended = new AbortController();
    const { signal } = ended;
    const listen = (type: "message" | "error", listener: (event: Event) => void) =>
      worker.addEventListener(type, listener, { signal });
    listen("message", (event) => {
      ended.abort();
      if (event instanceof MessageEvent) resolve(event.data);
    });
    listen("error", (event) => {
      event.preventDefault();
      ended.abort();
      reject(new Error("The worker has failed"));
    });
  });
}

/** A slow device may take minutes for a batch: the page itself would be no faster. */
async function askWorker(worker: Worker, work: WrapWork): Promise<WrapAnswer> {
  const answer: WrapAnswer = [];
  worker.postMessage(work);
  while (answer.length < work.giftWraps.length) {
    answer.push(...(await withTimeLimit(listenTo(worker), WORKER_TIME_LIMIT_MS)));
  }
  return answer;
}

/** The page does it itself, and draws in between. */
async function openHere({ giftWraps, privkeys }: WrapWork): Promise<WrapAnswer> {
  const answer: WrapAnswer = [];
  for (const giftWrap of giftWraps) {
    answer.push(unwrapGiftWrapWithKeys(giftWrap, privkeys));
    await new Promise((resolve) => setTimeout(resolve));
  }
  return answer;
}

function startWorker(): Worker | undefined {
  try {
    return new Worker(new URL("./wrapWorker.ts", import.meta.url), { type: "module", name: "messages" });
  } catch {
    return undefined;
  }
}

/** What is in each gift wrap, in their order; null for what no key opens. Many are opened side by side in workers. */
export async function openGiftWraps(
  giftWraps: NostrEvent[],
  privkeys: Uint8Array[],
): Promise<(UnwrappedGiftWrap | null)[]> {
  const batches: NostrEvent[][] = [];
  for (let start = 0; start < giftWraps.length; start += BATCH_SIZE) {
    batches.push(giftWraps.slice(start, start + BATCH_SIZE));
  }
  const answers: WrapAnswer[] = [];
  const waiting = [...batches.entries()];

  async function help(): Promise<void> {
    let worker = giftWraps.length < WORTH_A_WORKER ? undefined : startWorker();
    for (let next = waiting.shift(); next; next = waiting.shift()) {
      const [position, batch] = next;
      const work = { giftWraps: batch, privkeys };
      const answer = worker && (await askWorker(worker, work).catch(() => undefined));
      if (!answer) {
        worker?.terminate();
        worker = undefined;
      }
      answers[position] = answer ?? (await openHere(work));
    }
    worker?.terminate();
  }

  const cores = globalThis.navigator?.hardwareConcurrency ?? 2;
  const helperCount = Math.min(Math.max(cores - 1, 1), MAX_WORKERS, batches.length);
  await Promise.all(Array.from({ length: helperCount }, help));
  return answers.flat();
}
