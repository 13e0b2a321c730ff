import type { Api } from "../api.ts";
import type { Constellation } from "../constellation.ts";
import { untrack } from "../signals.ts";
import { classWith } from "../utils.ts";
import type { DataStore } from "./dataStore.ts";
import type { Preferences } from "./preferences.ts";
import { createChatLoaders } from "./requests/chatLoaders.ts";
import type { DraftMediaLoader, LoaderDeps, LoaderEvents } from "./requests/deps.ts";
import { createFeedLoaders } from "./requests/feedLoaders.ts";
import { createListLoaders } from "./requests/listLoaders.ts";
import { createNotificationLoaders } from "./requests/notificationLoaders.ts";
import { createPeopleLoaders } from "./requests/peopleLoaders.ts";
import { createPostLoaders } from "./requests/postLoaders.ts";
import { createProfileLoaders } from "./requests/profileLoaders.ts";
import { createSearchLoaders } from "./requests/searchLoaders.ts";
import { createThreadLoader, getThreadRequestId } from "./requests/threadLoader.ts";
import { RequestTracker } from "./requestTracker.ts";
import type { RequestStatus, StatusStore } from "./statusStore.ts";

export interface PreferencesSource {
  requirePreferences(): Promise<Preferences>;
  requireLabelerDids(): Promise<string[]>;
}

function createLoaders(deps: LoaderDeps) {
  const postLoaders = createPostLoaders(deps);
  const postDeps = { ...deps, ...postLoaders };
  return {
    requirePreferences: deps.requirePreferences,
    requireLabelers: deps.requireLabelers,
    ...postLoaders,
    ...createThreadLoader(postDeps),
    ...createFeedLoaders(postDeps),
    ...createSearchLoaders(postDeps),
    ...createNotificationLoaders(postDeps),
    ...createChatLoaders(postDeps),
    ...createProfileLoaders(deps),
    ...createPeopleLoaders(postDeps),
    ...createListLoaders(deps),
  };
}

/**
 * Loads what screens need from the network into the `DataStore`. Screens read it there; a loader returns
 * nothing for them. Those that `enableStatus` names keep a status by request id and swallow the server's
 * refusals; all others pass every failure on.
 */
export class Requests extends classWith(createLoaders) {
  readonly api: Api;
  readonly dataStore: DataStore;
  readonly preferencesProvider: PreferencesSource;
  readonly draftMediaStore: DraftMediaLoader;
  readonly events: LoaderEvents;
  readonly constellation: Constellation;
  readonly statusStore: StatusStore;
  readonly #tracker: RequestTracker;

  constructor(
    api: Api,
    dataStore: DataStore,
    preferencesProvider: PreferencesSource,
    draftMediaStore: DraftMediaLoader,
    events: LoaderEvents,
    constellation: Constellation,
  ) {
    const tracker = new RequestTracker();
    super({
      api,
      dataStore,
      draftMediaStore,
      events,
      constellation,
      tracker,
      requirePreferences: () => untrack(() => preferencesProvider.requirePreferences()),
      requireLabelers: () => untrack(() => preferencesProvider.requireLabelerDids()),
    });
    this.api = api;
    this.dataStore = dataStore;
    this.preferencesProvider = preferencesProvider;
    this.draftMediaStore = draftMediaStore;
    this.events = events;
    this.constellation = constellation;
    this.statusStore = tracker.statusStore;
    this.#tracker = tracker;

    this.enableStatus(this.loadPostThread, getThreadRequestId);
    this.enableStatus(this.loadNextFeedPage, ({ uri }) => `loadNextFeedPage-${uri}`);
    this.enableStatus(this.loadDetailedProfile, (did) => `loadDetailedProfile-${did}`);
    this.enableStatus(this.loadProfileSearch, (query) => `loadProfileSearch-${query}`);
    this.enableStatus(this.loadChatRecipientSearch, "loadChatRecipientSearch");
    this.enableStatus(this.loadSearchTypeahead, "loadSearchTypeahead");
    this.enableStatus(this.loadSidebarSearchTypeahead, "loadSidebarSearchTypeahead");
    this.enableStatus(this.loadPostSearchTop, (query) => `loadPostSearchTop-${query}`);
    this.enableStatus(this.loadPostSearchLatest, (query) => `loadPostSearchLatest-${query}`);
    this.enableStatus(this.loadFeedSearch, (query) => `loadFeedSearch-${query}`);
    this.enableStatus(this.loadTrends, "loadTrends");
    this.enableStatus(this.loadNotifications, "loadNotifications");
    this.enableStatus(this.loadMentionNotifications, "loadMentionNotifications");
    this.enableStatus(this.loadChatActorStatus, "loadChatActorStatus");
    this.enableStatus(this.loadConvoList, "loadConvoList");
    this.enableStatus(this.loadConvoRequestList, "loadConvoRequestList");
    this.enableStatus(this.loadConvo, (convoId) => `loadConvo-${convoId}`);
    this.enableStatus(this.loadConvoMembers, (convoId) => `loadConvoMembers-${convoId}`);
    this.enableStatus(this.loadConvoMessages, (convoId) => `loadConvoMessages-${convoId}`);
    this.enableStatus(this.loadPostLikes, (uri) => `loadPostLikes-${uri}`);
    this.enableStatus(this.loadPostQuotes, (uri) => `loadPostQuotes-${uri}`);
    this.enableStatus(this.loadPostReposts, (uri) => `loadPostReposts-${uri}`);
    this.enableStatus(this.loadProfileFollowers, (did) => `loadProfileFollowers-${did}`);
    this.enableStatus(this.loadProfileFollows, (did) => `loadProfileFollows-${did}`);
    this.enableStatus(this.loadKnownFollowers, (did) => `loadKnownFollowers-${did}`);
    this.enableStatus(this.loadGifs, (query) => `loadGifs-${query}`);
    this.enableStatus(this.loadDrafts, "loadDrafts");
    this.enableStatus(this.loadBlockedProfiles, "loadBlockedProfiles");
    this.enableStatus(this.loadMutedProfiles, "loadMutedProfiles");
  }

  /** Puts a status-tracking wrapper in the place of one of the loaders. */
  enableStatus<Arguments extends unknown[], Result>(
    loader: (...args: Arguments) => Promise<Result>,
    requestId: string | ((...args: Arguments) => string),
  ): void {
    const tracked = (...args: Arguments): Promise<Result | undefined> => {
      const id = typeof requestId === "string" ? requestId : requestId(...args);
      return this.#tracker.run(id, () => loader(...args));
    };
    const name = Object.entries(this).find(([, member]) => member === loader)?.[0];
    if (name) Object.assign(this, { [name]: tracked });
  }

  getStatus(requestId: string): RequestStatus {
    return { loading: this.statusStore.getLoading(requestId), error: this.statusStore.getError(requestId) };
  }
}
