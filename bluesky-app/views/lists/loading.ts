import { FEED_PAGE_SIZE } from "../../core/config.ts";
import { isModerationList } from "../../core/dataHelpers.ts";
import { Signal, untrack } from "../../core/signals.ts";
import { wait } from "../../core/utils.ts";
import type { ListView } from "../../core/wire.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import type { PagePresence } from "../shared/pagePresence.ts";

/** The app view may hear of a new list a moment after its creator. */
const RETRY_DELAY_MS = 2000;
export const logFailure = (error: unknown) => console.warn("[list] could not load", error);

/** Brings one list, those who are on it and what they post. */
export class ListLoader {
  readonly listUri: string;
  readonly #dataLayer: DataLayer;
  readonly #presence: PagePresence;
  /** Before that, a failure can mean that the list is new. */
  readonly $hasAskedAgain = new Signal.State(false);

  constructor(listUri: string, dataLayer: DataLayer, presence: PagePresence) {
    this.listUri = listUri;
    this.#dataLayer = dataLayer;
    this.#presence = presence;
  }

  readList(): ListView | null {
    return untrack(() => this.#dataLayer.derived.$lists.get(this.listUri));
  }

  async loadPageData(): Promise<void> {
    const { requests } = this.#dataLayer;
    try {
      await requests.loadList(this.listUri);
    } catch (error) {
      logFailure(error);
      if (!this.readList()) return;
      await wait(RETRY_DELAY_MS);
      // The screen loads the contents as soon as it sees that this has come.
      if (this.#presence.isPresent) {
        await requests.loadList(this.listUri).finally(() => this.$hasAskedAgain.set(true));
      }
      return;
    }
    await this.loadContents();
  }

  async loadContents(): Promise<void> {
    const list = this.readList();
    await Promise.all([
      this.loadMembers({ reload: true }),
      list && !isModerationList(list) ? this.loadFeedPage({ reload: true }) : null,
    ]);
  }

  loadMembers(options: { reload?: boolean } = {}): Promise<unknown> {
    return this.#dataLayer.requests.loadListMembers(this.listUri, options);
  }
  loadFeedPage(options: { reload?: boolean } = {}): Promise<unknown> {
    const feed = { type: "list", uri: this.listUri } as const;
    const isWanted = () => this.#presence.isPresent;
    const pageOptions = { limit: FEED_PAGE_SIZE + 1, isWanted, ...options };
    return this.#dataLayer.requests.loadNextFeedPage(feed, pageOptions);
  }
}
