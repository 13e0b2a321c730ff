import { LOGGED_OUT_FEED_URI } from "../../core/config.ts";
import { getFeedGeneratorProxyUrl } from "../../core/dataHelpers.ts";
import type { HydratedPinnedItem } from "../../dataLayer/derived.ts";
import type { Api } from "../../network/api.ts";
import { PostSeenObserver } from "./postSeenObserver.ts";

/** Feeds whose makers want to hear what readers do with their posts. */
export function acceptsFeedback(item: HydratedPinnedItem): boolean {
  return (
    ("acceptsInteractions" in item && item.acceptsInteractions === true) || item.uri === LOGGED_OUT_FEED_URI
  );
}

export function getProxyOf(item: HydratedPinnedItem): string | null {
  return getFeedGeneratorProxyUrl("did" in item ? item : null);
}

/** Tells each feed that asks for it which of its posts were seen on this screen. */
export class SeenPostObservers {
  readonly #api: Api;
  readonly #observers = new Map<string, { proxyUrl: string; observer: PostSeenObserver }>();

  constructor(api: Api) {
    this.#api = api;
  }

  sync(items: readonly HydratedPinnedItem[]): void {
    const wanted = new Map<string, string>();
    for (const item of items) {
      const proxyUrl = getProxyOf(item);
      if (proxyUrl && acceptsFeedback(item)) wanted.set(item.uri, proxyUrl);
    }
    for (const [uri, { proxyUrl, observer }] of this.#observers) {
      if (wanted.get(uri) === proxyUrl) continue;
      observer.disconnect();
      this.#observers.delete(uri);
    }
    for (const [uri, proxyUrl] of wanted) {
      if (!this.#observers.has(uri)) {
        this.#observers.set(uri, { proxyUrl, observer: new PostSeenObserver(this.#api, proxyUrl) });
      }
    }
  }

  register(root: HTMLElement, getFeedContext: (feedUri: string, postUri: string) => string | null): void {
    if (this.#observers.size === 0) return;
    for (const element of root.querySelectorAll<HTMLElement>(".feed-item")) {
      const { postUri, feedGeneratorUri } = element.dataset;
      if (!postUri || !feedGeneratorUri) continue;
      const entry = this.#observers.get(feedGeneratorUri);
      entry?.observer.register(element, postUri, getFeedContext(feedGeneratorUri, postUri));
    }
  }

  check(feedUri: string): void {
    this.#observers.get(feedUri)?.observer.checkAllIntersections();
  }
  connect(): void {
    for (const { observer } of this.#observers.values()) observer.connect();
  }
  disconnect(): void {
    for (const { observer } of this.#observers.values()) observer.disconnect();
  }
}
