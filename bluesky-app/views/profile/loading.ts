import { AUTHOR_FEED_PAGE_SIZE } from "../../core/config.ts";
import { isLabelerProfile } from "../../core/dataHelpers.ts";
import { type Signal, untrack } from "../../core/signals.ts";
import type { Profile } from "../../core/wire.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import type { AuthorFeedType } from "../../dataLayer/requests/feedLoaders.ts";
import { isBlockingOrBlocked } from "../../ui/people/followButton.ts";
import { getAuthorFeeds, isAuthorFeed, type ProfileReader, type ProfileTab } from "./tabs.ts";

const PAGE_SIZE = AUTHOR_FEED_PAGE_SIZE + 1;
export const logFailure = (error: unknown) => console.warn("[profile] could not load", error);
/** For what the reader does not wait for: without it a part of the page stays as it was. */
const start = (loading: Promise<unknown>): void => void loading.catch(logFailure);

/** Brings everything that one account's page shows. */
export class ProfileLoader {
  readonly #did: string;
  readonly #dataLayer: DataLayer;
  readonly #reader: ProfileReader;
  readonly #$activeTab: Signal.State<ProfileTab>;
  readonly #running = new Map<AuthorFeedType, Promise<void>>();
  /** Set by the first choice; until then a labeler opens with its labels. */
  hasChosenTab = false;

  constructor(
    did: string,
    dataLayer: DataLayer,
    reader: ProfileReader,
    $activeTab: Signal.State<ProfileTab>,
  ) {
    this.#did = did;
    this.#dataLayer = dataLayer;
    this.#reader = reader;
    this.#$activeTab = $activeTab;
  }

  get #activeTab(): ProfileTab {
    return untrack(() => this.#$activeTab.get());
  }
  get #profile(): Profile | null {
    return untrack(() => this.#dataLayer.derived.$hydratedDetailedProfiles.get(this.#did));
  }

  /** The next page, or the first one anew. */
  loadAuthorFeed(feedType: AuthorFeedType, { reload = false } = {}): Promise<void> {
    const running = this.#running.get(feedType);
    if (running && !reload) return running;
    const options = { reload, limit: PAGE_SIZE };
    const loading = this.#dataLayer.requests
      .loadNextAuthorFeedPage(this.#did, feedType, options)
      .finally(() => {
        if (this.#running.get(feedType) === loading) this.#running.delete(feedType);
      });
    this.#running.set(feedType, loading);
    return loading;
  }
  loadFeeds(options: { reload?: boolean } = {}): Promise<void> {
    return this.#dataLayer.requests.loadActorFeeds(this.#did, options);
  }
  loadLists(options: { reload?: boolean } = {}): Promise<void> {
    return this.#dataLayer.requests.loadActorLists(this.#did, options);
  }

  async reload(tab: ProfileTab): Promise<void> {
    if (tab === "feeds") await this.loadFeeds({ reload: true });
    else if (tab === "lists") await this.loadLists({ reload: true });
    else if (isAuthorFeed(tab)) await this.loadAuthorFeed(tab, { reload: true });
  }

  async loadIfMissing(tab: ProfileTab): Promise<void> {
    const { derived } = this.#dataLayer;
    const isStored = untrack(() => {
      if (tab === "feeds") return derived.$actorFeeds.get(this.#did) !== null;
      if (tab === "lists") return derived.$actorLists.get(this.#did) !== null;
      return !isAuthorFeed(tab) || this.#dataLayer.hasCachedAuthorFeed(this.#did, tab);
    });
    if (isStored) return;
    if (tab === "feeds") await this.loadFeeds();
    else if (tab === "lists") await this.loadLists();
    else if (isAuthorFeed(tab)) await this.loadAuthorFeed(tab);
  }

  /** One after another, so that what the reader looks at comes first. */
  async preloadHiddenFeeds(profile: Profile, begun: ProfileTab | null = null): Promise<void> {
    const activeTab = this.#activeTab;
    for (const { feedType } of getAuthorFeeds(profile, this.#reader)) {
      if (feedType === activeTab || feedType === begun) continue;
      await this.loadAuthorFeed(feedType).catch(logFailure);
    }
  }

  #showLabelsFirst(profile: Profile | null): void {
    if (profile && isLabelerProfile(profile) && !this.hasChosenTab) this.#$activeTab.set("labeler-settings");
  }

  /** Asks for the posts beside the profile, unless the last visit has shown that there are none to read. */
  async loadPage(): Promise<void> {
    const { requests } = this.#dataLayer;
    const before = this.#profile;
    this.#showLabelsFirst(before);
    const begun = before && isBlockingOrBlocked(before) ? null : this.#activeTab;
    if (begun) start(this.reload(begun));
    await requests.loadDetailedProfile(this.#did);
    const profile = this.#profile;
    if (!profile || requests.getStatus(`loadDetailedProfile-${this.#did}`).error) return;
    this.#showLabelsFirst(profile);
    if (isLabelerProfile(profile)) start(requests.loadLabelerInfo(this.#did));
    if (!isBlockingOrBlocked(profile)) {
      if (!begun) start(this.reload(this.#activeTab));
      start(this.preloadHiddenFeeds(profile, begun));
    }
    if (this.#reader.isAuthenticated && !this.#reader.isOwnProfile) {
      start(requests.loadProfileChatStatus(this.#did));
    }
  }

  /** For a page that is shown again: what failed to load is tried once more, what is there stays. */
  async loadMissingParts(): Promise<void> {
    const { requests, derived } = this.#dataLayer;
    const { loading, error } = requests.getStatus(`loadDetailedProfile-${this.#did}`);
    if (loading) return;
    const profile = this.#profile;
    if (!profile || error) {
      await this.loadPage();
      return;
    }
    if (isLabelerProfile(profile) && !untrack(() => derived.$labelerInfo.get(this.#did))) {
      start(requests.loadLabelerInfo(this.#did));
    }
    const isChatStatusMissing = !untrack(() => derived.$profileChatStatus.get(this.#did));
    if (this.#reader.isAuthenticated && !this.#reader.isOwnProfile && isChatStatusMissing) {
      start(requests.loadProfileChatStatus(this.#did));
    }
    const tab = this.#activeTab;
    if (isAuthorFeed(tab) && !isBlockingOrBlocked(profile)) await this.loadIfMissing(tab);
  }

  /** The network needs a moment until it gives the posts of an account that was blocked. */
  async loadAfterUnblocking(): Promise<void> {
    const profile = this.#profile;
    if (!profile || isBlockingOrBlocked(profile)) return;
    // What was read during the block says neither who follows whom nor whether a chat is possible.
    const { requests } = this.#dataLayer;
    start(requests.loadDetailedProfile(this.#did));
    start(requests.loadProfileChatStatus(this.#did));
    const tab = this.#activeTab;
    if (isAuthorFeed(tab)) start(this.loadAuthorFeed(tab));
    await this.preloadHiddenFeeds(profile);
  }
}
