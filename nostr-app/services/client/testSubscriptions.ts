import type { NostrEvent } from "nostr-tools/core";
import type { Filter } from "nostr-tools/filter";
import type { QueryHandlers, SubscribeHandlers } from "./subscriptions.ts";

/** A subscription whose relays are the test. */
export class TestSubscription {
  readonly urls: string[];
  readonly filters: Filter[];
  isClosed = false;
  /** Seconds; of a relay that has been lost. */
  completeUntil = Number.POSITIVE_INFINITY;
  readonly #handlers: SubscribeHandlers;
  readonly #waiting: Set<string>;

  constructor(urls: string[], filter: Filter | Filter[], handlers: SubscribeHandlers) {
    this.urls = urls;
    this.filters = [filter].flat();
    this.#handlers = handlers;
    this.#waiting = new Set(urls);
  }

  send(...events: NostrEvent[]): void {
    for (const event of events) this.#handlers.onevent?.(event);
  }

  /** A relay has no more than that to send at a time. */
  cut(completeFrom: number): void {
    this.#handlers.ongap?.(completeFrom);
  }

  /** A relay, the next one unless named, says that it has sent all. */
  answer(url = this.#next()): void {
    this.#handlers.onanswer?.(url);
    this.#finish(url);
  }

  lose(url: string): void {
    this.#handlers.onclose?.(url, "relay connection lost");
  }

  /** Nobody who hasn't answered yet ever will. */
  giveUp(): void {
    for (const url of this.#waiting) this.#finish(url);
  }

  #next(): string {
    return [...this.#waiting][0] ?? "";
  }

  #finish(url: string): void {
    this.#waiting.delete(url);
    if (!this.isClosed) this.#handlers.oneose?.(this.#waiting.size === 0);
  }
}

export function createTestSubscriptions() {
  const asked: TestSubscription[] = [];

  function subscribe(urls: string[], filter: Filter | Filter[], handlers: SubscribeHandlers) {
    const subscription = new TestSubscription(urls, filter, handlers);
    asked.push(subscription);
    return {
      getCompleteUntil: () => subscription.completeUntil,
      close: () => {
        subscription.isClosed = true;
      },
    };
  }

  async function query(
    urls: string[],
    filter: Filter | Filter[],
    handlers: QueryHandlers = {},
  ): Promise<NostrEvent[]> {
    const events: NostrEvent[] = [];
    return new Promise((resolve) => {
      subscribe(urls, filter, {
        ...handlers,
        onevent: (event) => events.push(event),
        oneose: (areAllDone) => areAllDone && resolve(events),
      });
    });
  }

  return { asked, subscribe, query };
}
