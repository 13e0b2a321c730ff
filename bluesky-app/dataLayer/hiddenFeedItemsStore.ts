import { SignalMap, untrack } from "../core/signals.ts";

/** Post URI to false: hidden in that feed. A post that isn't named is shown. */
export type HiddenFeedItems = Readonly<Record<string, boolean>>;

/** What plugins' feed filters want hidden, by feed URI. */
export class HiddenFeedItemsStore {
  readonly $items = new SignalMap<string, HiddenFeedItems>();

  get(feedURI: string): HiddenFeedItems {
    return this.$items.get(feedURI) ?? {};
  }

  replace(feedURI: string, overrides: HiddenFeedItems): void {
    this.$items.set(feedURI, { ...overrides });
  }

  merge(feedURI: string, overrides: HiddenFeedItems): void {
    this.$items.set(feedURI, { ...untrack(() => this.get(feedURI)), ...overrides });
  }

  clear(feedURI: string): void {
    this.$items.delete(feedURI);
  }
}
