import type { NostrEvent } from "nostr-tools/core";
import type { Filter } from "nostr-tools/filter";
import { lookupMessage } from "../../../i18n/lookupMessage.ts";
import type { Subscriptions } from "../subscriptions.ts";

/** Nobody could be asked, so nothing is known. */
export class NoAnswerError extends Error {
  override name = "NoAnswerError";
  constructor() {
    super(lookupMessage("No relay answered"));
  }
}

/** For who goes on as without an event. */
export function ignoreNoAnswer(error: unknown): undefined {
  if (!(error instanceof NoAnswerError)) throw error;
}

/**
 * So long one that is found waits for newer versions: many people list relays that have been dead for years. Less than
 * what readers wait for a relay list.
 */
const FOUND_TIME_LIMIT_MS = 2000;

export interface Question {
  urls: string[];
  filters: Filter[];
  /** What is looked for; each settles by itself. */
  keys: readonly string[];
  /** Which of them an event belongs to, if any. */
  getKey: (event: NostrEvent) => string | undefined;
  /** Somebody else's note or link names the relays. */
  isByHint?: boolean;
  /** An event found by its id has no newer version that one would wait for. */
  isFinal?: boolean;
  /** Waits for every relay, as who means to replace an event must: only the slowest may have its newest version. */
  isThorough?: boolean | undefined;
  /** Called for each event that is newer than what was found so far. */
  onfound?: (event: NostrEvent) => void;
  /** Until it is aborted, versions that are only published after the answers come, too. */
  listening?: AbortSignal | undefined;
  /** Called for each event, also for one that is older than what was found so far. */
  onversion?: ((event: NostrEvent) => void) | undefined;
  onanswer?: ((url: string) => void) | undefined;
  /** Called when all relays have answered or are given up: none will tell more. */
  onend?: () => void;
}

/**
 * Asks the relays for the newest event of each key. One that is found counts once half of the relays have answered, or
 * after a while, unless all are waited for; one that isn't, when all are done: null, or a failure when no relay answered.
 */
export function lookUp(
  subscribe: Subscriptions["subscribe"],
  question: Question,
): Map<string, Promise<NostrEvent | null>> {
  const { urls, filters, keys, getKey, isByHint, isFinal = false, isThorough = false, listening } = question;
  const { onfound, onversion, onanswer, onend } = question;
  const found = new Map<string, NostrEvent>();
  const settlers = new Map<
    string,
    { resolve: (event: NostrEvent | null) => void; reject: (error: Error) => void }
  >();
  const relayCount = new Set(urls).size;
  let answerCount = 0;
  /** The relay that answers next has sent as much as it can, and may have what is still looked for. */
  let isCut = false;
  let isLate = false;
  const isEnough = () => isFinal || (!isThorough && (isLate || answerCount >= relayCount / 2));

  const results = new Map(
    keys.map((key) => [
      key,
      new Promise<NostrEvent | null>((resolve, reject) => settlers.set(key, { resolve, reject })),
    ]),
  );

  function settle(key: string, event: NostrEvent): void {
    settlers.get(key)?.resolve(event);
    settlers.delete(key);
  }

  function settleFound(): void {
    if (isEnough()) for (const [key, event] of found) settle(key, event);
  }

  const timer = setTimeout(() => {
    isLate = true;
    settleFound();
  }, FOUND_TIME_LIMIT_MS);

  const isListening = () => listening?.aborted === false;
  let isFinished = false;
  listening?.addEventListener("abort", () => isFinished && subscription.close());

  function finish(): void {
    isFinished = true;
    clearTimeout(timer);
    if (!isListening()) subscription.close();
    for (const [key, event] of found) settle(key, event);
    for (const { resolve, reject } of settlers.values()) {
      if (answerCount > 0) resolve(null);
      else reject(new NoAnswerError());
    }
    onend?.();
  }

  const subscription = subscribe(urls, filters, {
    isByHint,
    isStoredOnly: !listening,
    onevent: (event) => {
      const key = getKey(event);
      if (key === undefined || !results.has(key)) return;
      onversion?.(event);
      const known = found.get(key);
      if (known && known.created_at >= event.created_at) return;
      found.set(key, event);
      onfound?.(event);
      if (isEnough()) settle(key, event);
    },
    ongap: () => {
      isCut = found.size < keys.length;
    },
    onanswer: (url) => {
      const isWhole = !isCut;
      isCut = false;
      if (!isWhole) return;
      onanswer?.(url);
      answerCount += 1;
      settleFound();
    },
    oneose: (areAllDone) => areAllDone && finish(),
    onAllClose: finish,
  });
  return results;
}
