import type { NostrEvent } from "nostr-tools/core";
import type { Filter } from "nostr-tools/filter";

/** Many relays send no more than fifty events, a hundred or some hundreds, and don't say so. */
const ROUND_COUNT = 50;
/** Some send fewer, and say so in their information: it is worth a look when an answer has such a count. */
const DOUBTFUL_COUNT = 5;
const SMALLEST_LIMIT = 10;

/** What an answer says of the events below it. */
export interface AnswerEnd {
  /** Seconds. From before that time some may be missing. Another result once more is known of the relay. */
  findGap: () => number | undefined;
  /** It looks whole, unless the relay sends so few at a time. */
  isDoubtful: boolean;
}

/**
 * Watches what one relay sends to one question, over all connections. It sends only as many events as it was asked for,
 * the newest ones: after an absence those between them and what it had sent before can be missing. Times are in seconds.
 */
export class GapWatch {
  readonly #limit: number;
  /** Of several filters nobody knows which one an event came for. */
  readonly #isWatched: boolean;
  readonly #getMaxLimit: () => number;
  #newestAt = Number.NEGATIVE_INFINITY;
  /** Of what came over earlier connections. */
  #completeUntil = Number.NEGATIVE_INFINITY;
  #answerTimes: number[] | undefined;

  /** `getMaxLimit` tells how many events the relay sends at most, whatever it is asked for. */
  constructor(filters: Filter[], getMaxLimit: () => number) {
    this.#getMaxLimit = getMaxLimit;
    this.#limit = (filters.length === 1 && filters[0]?.limit) || Number.POSITIVE_INFINITY;
    this.#isWatched = filters.length === 1;
  }

  /** The relay is asked, for the first time or over another connection. */
  begin(): void {
    // An answer that broke off has only told of its newest events.
    if (!this.#answerTimes) this.#completeUntil = this.#newestAt;
    this.#answerTimes = [];
  }

  take({ created_at }: Pick<NostrEvent, "created_at">): void {
    this.#answerTimes?.push(created_at);
    // Any author can date an event ahead; it says nothing about those before it.
    if (created_at * 1000 <= Date.now()) this.#newestAt = Math.max(this.#newestAt, created_at);
  }

  /** While its connection is lost, or just there again, the relay may have newer events than these. */
  getCompleteUntil(isConnected: boolean): number {
    if (this.#answerTimes) return this.#completeUntil;
    return isConnected ? Number.POSITIVE_INFINITY : this.#newestAt;
  }

  /** The relay has sent all that it was asked for. */
  end(): AnswerEnd {
    const times = this.#answerTimes?.sort((a, b) => b - a) ?? [];
    this.#answerTimes = undefined;
    const completeUntil = this.#completeUntil;
    const { length } = times;
    const findGap = () => {
      const maxCount = length % ROUND_COUNT === 0 ? length : this.#getMaxLimit();
      const completeFrom = this.#isWatched && times[Math.min(this.#limit, maxCount) - 1];
      return completeFrom && completeFrom > completeUntil ? completeFrom : undefined;
    };
    const isDoubtful = length >= SMALLEST_LIMIT && length < this.#limit && length % DOUBTFUL_COUNT === 0;
    return { findGap, isDoubtful };
  }
}
