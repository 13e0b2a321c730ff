import PQueue from "p-queue";
import { memoizeAsync } from "../../util/memoize.ts";
import { TRANSLATION_EXPIRY_MS } from "./parlonTranslate.ts";

/** One translation at a time, and at most one in two seconds: the proxies are somebody's gift. */
const translationQueue = new PQueue({ concurrency: 1, intervalCap: 1, interval: 2000 });

interface Job {
  isWanted(): boolean;
  start(): Promise<void>;
  drop(): void;
}

const jobs: Job[] = [];

/** Whoever scrolls past a hundred posts waits for none of them: what nobody wants any more takes no turn. */
async function startNext(): Promise<void> {
  for (let job = jobs.shift(); job; job = jobs.shift()) {
    if (job.isWanted()) return job.start();
    job.drop();
  }
}

/**
 * Lets translations of one kind wait for their turn; urgent ones go first. Equal ones share it and its answer, which holds for
 * an hour. It is dropped when all who asked have given up before it began.
 */
export function takeTurns<Result>(
  work: (text: string, source: string, target: string) => Promise<Result>,
  isUrgent = false,
): (text: string, source: string, target: string, signal?: AbortSignal) => Promise<Result> {
  const askers = new Map<string, Set<AbortSignal | undefined>>();

  const wait = memoizeAsync(
    (text: string, source: string, target: string) =>
      new Promise<Result>((resolve, reject) => {
        const mine = askers.get(describe(text, source, target));
        const job: Job = {
          isWanted: () => [...(mine ?? [])].some((signal) => !signal?.aborted),
          start: () => work(text, source, target).then(resolve, reject),
          drop: () => reject(new DOMException("Nobody waits for it any more", "AbortError")),
        };
        if (isUrgent) jobs.unshift(job);
        else jobs.push(job);
        translationQueue.add(startNext);
      }),
    { expires: TRANSLATION_EXPIRY_MS },
  );

  return async (text, source, target, signal) => {
    const key = describe(text, source, target);
    const mine = askers.get(key) ?? new Set();
    askers.set(key, mine.add(signal));
    try {
      const result = await wait(text, source, target);
      signal?.throwIfAborted();
      return result;
    } finally {
      mine.delete(signal);
      if (mine.size === 0 && askers.get(key) === mine) askers.delete(key);
    }
  };
}

const describe = (text: string, source: string, target: string) => [source, target, text].join("|");
