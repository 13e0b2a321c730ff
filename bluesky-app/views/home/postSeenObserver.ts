import { throttle, wait } from "../../core/utils.ts";
import type { FeedInteraction } from "../../core/wire.ts";
import type { Api } from "../../network/api.ts";

const SCROLL_THROTTLE_MS = 100;
const SEEN_AFTER_MS = 1000;
const BATCH_TIMEOUT = 2000;

interface QueuedInteraction {
  interaction: FeedInteraction;
  resolve: () => void;
  reject: (error: unknown) => void;
}

const keyOf = (interaction: FeedInteraction) => JSON.stringify(interaction, Object.keys(interaction).sort());

/** Gathers feedback for one feed generator and sends it in batches, each interaction once. */
class InteractionsDispatch {
  readonly feedProxyUrl: string;
  readonly #api: Pick<Api, "sendInteractions">;
  readonly #sent = new Set<string>();
  #queue: QueuedInteraction[] = [];
  #isInFlight = false;

  constructor(api: Pick<Api, "sendInteractions">, feedProxyUrl: string) {
    this.#api = api;
    this.feedProxyUrl = feedProxyUrl;
  }

  async sendInteraction(interaction: FeedInteraction): Promise<void> {
    if (this.#sent.has(keyOf(interaction))) {
      console.warn("interaction already sent", interaction);
      return;
    }
    await new Promise<void>((resolve, reject) => {
      this.#queue.push({ interaction, resolve, reject });
      void this.#process();
    });
  }

  async #process(): Promise<void> {
    if (this.#isInFlight) return;
    this.#isInFlight = true;
    while (this.#queue.length > 0) {
      await wait(BATCH_TIMEOUT);
      const batch = this.#queue;
      this.#queue = [];
      await this.#send(batch);
    }
    this.#isInFlight = false;
  }

  async #send(batch: QueuedInteraction[]): Promise<void> {
    const interactions = batch.map(({ interaction }) => interaction);
    try {
      await this.#api.sendInteractions(interactions, this.feedProxyUrl);
    } catch (error) {
      console.warn("Failed to send interactions to feed proxy url", this.feedProxyUrl);
      for (const { reject } of batch) reject(error);
      return;
    }
    for (const interaction of interactions) this.#sent.add(keyOf(interaction));
    for (const { resolve } of batch) resolve();
  }
}

function isVisible(element: Element): boolean {
  if (document.hidden) return false;
  const { top, bottom } = element.getBoundingClientRect();
  return top < window.innerHeight && bottom > 0;
}

/** Tells a feed's generator which of its posts stayed on the screen for a second. */
export class PostSeenObserver {
  readonly feedProxyUrl: string;
  readonly verbose: boolean;
  readonly #dispatch: InteractionsDispatch;
  /** By post; weak, because a feed that was loaded again has new elements for most of them. */
  readonly #registered = new Map<string, { element: WeakRef<Element>; feedContext: string | undefined }>();
  readonly #seen = new Set<string>();
  readonly #beingSent = new Set<string>();
  readonly #onScroll = throttle(() => this.handleScroll(), SCROLL_THROTTLE_MS);

  constructor(
    api: Pick<Api, "sendInteractions">,
    feedProxyUrl: string,
    { verbose = false }: { verbose?: boolean } = {},
  ) {
    this.feedProxyUrl = feedProxyUrl;
    this.verbose = verbose;
    this.#dispatch = new InteractionsDispatch(api, feedProxyUrl);
    this.connect();
  }

  connect(): void {
    window.addEventListener("scroll", this.#onScroll, { passive: true });
    document.addEventListener("visibilitychange", this.#onScroll);
  }

  disconnect(): void {
    window.removeEventListener("scroll", this.#onScroll);
    document.removeEventListener("visibilitychange", this.#onScroll);
  }

  register(element: Element, postUri: string, feedContext?: string | null): void {
    this.#registered.delete(postUri);
    this.#registered.set(postUri, { element: new WeakRef(element), feedContext: feedContext ?? undefined });
    void this.checkIntersection(element, postUri, feedContext);
  }

  handleScroll(): void {
    this.checkAllIntersections();
  }

  checkAllIntersections(): void {
    for (const [postUri, { element, feedContext }] of this.#registered) {
      const current = element.deref();
      if (current) void this.checkIntersection(current, postUri, feedContext);
      else this.#registered.delete(postUri);
    }
  }

  #isSettled(postUri: string): boolean {
    return this.#seen.has(postUri) || this.#beingSent.has(postUri);
  }

  async checkIntersection(element: Element, postUri: string, feedContext?: string | null): Promise<void> {
    if (this.#isSettled(postUri) || !isVisible(element)) return;
    await wait(SEEN_AFTER_MS);
    if (this.#isSettled(postUri) || !isVisible(element)) return;
    if (this.verbose) console.debug("sending interaction seen", postUri, feedContext);
    this.#beingSent.add(postUri);
    try {
      await this.#dispatch.sendInteraction({
        item: postUri,
        event: "app.bsky.feed.defs#interactionSeen",
        ...(feedContext ? { feedContext } : {}),
      });
      this.#seen.add(postUri);
    } catch {
      // Stays unseen, so that a later look can report it.
    } finally {
      this.#beingSent.delete(postUri);
    }
  }
}
