/*
 * Builds one object holding the app's network loaders and adds request status to some of them. The
 * loader factories get a shared bundle of dependencies, and the functions they return become
 * members of `Requests`; list, thread, search, chat and people loaders sit in modules reached by
 * dynamic import. The constructor then swaps chosen loaders for wrappers that run them through a
 * shared `RequestTracker` under a string id. That id ties the parts together: `getStatus` reads
 * loading and error under it, and `tryAgain` repeats the request that used it. Wrapping has to
 * follow `super`, because it looks for the loaders on the finished instance.
 */
import { untrack } from "../core/signals.ts";
import { classWith } from "../core/utils.ts";
import { type Api, operationsLater } from "../network/api.ts";
import type { Constellation } from "../network/constellation.ts";
import type { DataStore } from "./dataStore.ts";
import type { Preferences } from "./preferences.ts";
import type { DraftMediaLoader, LoaderDeps, LoaderEvents, PostLoaderDeps } from "./requests/deps.ts";
import { createFeedLoaders } from "./requests/feedLoaders.ts";
import { createNotificationLoaders } from "./requests/notificationLoaders.ts";
import { createPostLoaders } from "./requests/postLoaders.ts";
import { createProfileLoaders } from "./requests/profileLoaders.ts";
import { getThreadRequestId } from "./requests/threadRequestId.ts";
import { RequestTracker } from "./requestTracker.ts";
import type { RequestStatus, StatusStore } from "./statusStore.ts";

/**
 * The constructor hands both methods to the loaders as `requirePreferences` and `requireLabelers`,
 * the second under a changed name. Both are asynchronous, so a loader awaits them before its own
 * request goes out.
 */
export interface PreferencesSource {
  requirePreferences(): Promise<Preferences>;
  requireLabelerDids(): Promise<string[]>;
}

/** What the first screen does without. */
const createLaterLoaders = (deps: PostLoaderDeps) => ({
  ...operationsLater(
    [
      "loadListMembers",
      "loadActorFeeds",
      "loadActorLists",
      "loadCurrentUserLists",
      "loadListsWithMembershipForActor",
    ],
    () => import("./requests/listLoaders.ts"),
    ({ createListLoaders }) => createListLoaders(deps),
  ),
  ...operationsLater(
    ["loadPostThread"],
    () => import("./requests/threadLoader.ts"),
    ({ createThreadLoader }) => createThreadLoader(deps),
  ),
  ...operationsLater(
    [
      "loadProfileSearch",
      "loadChatRecipientSearch",
      "loadSearchTypeahead",
      "loadSidebarSearchTypeahead",
      "loadPostSearchTop",
      "loadPostSearchLatest",
      "loadFeedSearch",
      "loadGifs",
    ],
    () => import("./requests/searchLoaders.ts"),
    ({ createSearchLoaders }) => createSearchLoaders(deps),
  ),
  ...operationsLater(
    [
      "loadConvoList",
      "loadConvoRequestList",
      "loadConvo",
      "loadConvoForProfile",
      "loadConvoMembers",
      "loadConvoMessages",
      "pollConvoMessages",
      "loadChatActorStatus",
      "loadProfileChatStatus",
    ],
    () => import("./requests/chatLoaders.ts"),
    ({ createChatLoaders }) => createChatLoaders(deps),
  ),
  ...operationsLater(
    [
      "loadPostLikes",
      "loadPostQuotes",
      "loadPostReposts",
      "loadProfileFollowers",
      "loadKnownFollowers",
      "loadProfileFollows",
      "loadBlockedProfiles",
      "loadMutedProfiles",
    ],
    () => import("./requests/peopleLoaders.ts"),
    ({ createPeopleLoaders }) => createPeopleLoaders(deps),
  ),
});

/**
 * The order matters: the post loaders come first because other factories take them as
 * dependencies. The chat loaders, for one, get `_loadJoinLinkPreviews` this way. `postDeps` keeps
 * the bare functions, so a loader that calls another through its dependencies starts no tracked
 * request of its own.
 */
function createLoaders(deps: LoaderDeps) {
  const postLoaders = createPostLoaders(deps);
  const postDeps = { ...deps, ...postLoaders };
  // With spreads the later one wins, so two factories that return the same name would silently
  // hide one loader behind the other.
  return {
    requirePreferences: deps.requirePreferences,
    requireLabelers: deps.requireLabelers,
    ...postLoaders,
    ...createFeedLoaders(postDeps),
    ...createNotificationLoaders(postDeps),
    ...createProfileLoaders(deps),
    ...createLaterLoaders(postDeps),
  };
}

/**
 * Settings fixed when a loader is wrapped, not per call. Both are off by default.
 */
interface StatusOptions {
  /**
   * Handed unchanged to the tracker on each run. When set, a refusal by the server reaches the
   * caller as well.
   */
  passesOnRefusals?: boolean;
  /** Without a cursor the loader starts the list anew; others say so with `reload`. */
  hasCursorOption?: boolean;
}
/**
 * For lists whose caller passes the cursor itself: a call without one counts as a fresh start.
 */
const WITH_CURSOR: StatusOptions = { hasCursorOption: true };
const OUTSPOKEN: StatusOptions = { passesOnRefusals: true };

/**
 * Loads what screens need from the network into the `DataStore`. Screens read it there; a loader returns
 * nothing for them. Those that `enableStatus` names keep a status by request id, are asked for again after a failure
 * in passing, and swallow the server's refusals where nothing else is said; all others pass every failure on.
 */
export class Requests extends classWith(createLoaders) {
  /**
   * The constructor's arguments stay readable here, but the loaders work with the bundle given to
   * `super`.
   */
  readonly api: Api;
  readonly dataStore: DataStore;
  readonly preferencesProvider: PreferencesSource;
  readonly draftMediaStore: DraftMediaLoader;
  readonly events: LoaderEvents;
  readonly constellation: Constellation;
  /**
   * The tracker's own store and no copy, so `getStatus` sees what the tracker records.
   */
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
    // Made as a local because `this` can't be used before `super` returns. The loaders and the
    // wrappers must share this one instance.
    const tracker = new RequestTracker();
    super({
      api,
      dataStore,
      draftMediaStore,
      events,
      constellation,
      tracker,
      // The provider is asked anew on each call. `untrack` keeps an effect that happens to start a
      // loader from subscribing to the signals read here; otherwise a change of preferences could
      // run that effect again.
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

    // Builds ids from the loader's first argument: `by("loadConvo")("abc")` gives `loadConvo-abc`.
    // Further arguments, such as options, don't enter the id.
    const by = (name: string) => (key: string) => `${name}-${key}`;
    // The id function comes from a module of its own, so ids can be built without importing the
    // thread loader.
    this.enableStatus(this.loadPostThread, getThreadRequestId);
    this.enableStatus(this.loadNextFeedPage, ({ uri }) => `loadNextFeedPage-${uri}`);
    this.enableStatus(this.loadDetailedProfile, by("loadDetailedProfile"));
    this.enableStatus(this.loadProfileSearch, by("loadProfileSearch"), WITH_CURSOR);
    // A fixed id means one status for all calls, whatever was typed; compare `loadProfileSearch`,
    // where each query has its own.
    this.enableStatus(this.loadChatRecipientSearch, "loadChatRecipientSearch");
    this.enableStatus(this.loadSearchTypeahead, "loadSearchTypeahead");
    this.enableStatus(this.loadSidebarSearchTypeahead, "loadSidebarSearchTypeahead");
    this.enableStatus(this.loadPostSearchTop, by("loadPostSearchTop"), WITH_CURSOR);
    this.enableStatus(this.loadPostSearchLatest, by("loadPostSearchLatest"), WITH_CURSOR);
    this.enableStatus(this.loadFeedSearch, by("loadFeedSearch"), WITH_CURSOR);
    this.enableStatus(this.loadTrends, "loadTrends");
    this.enableStatus(this.loadNotifications, "loadNotifications");
    this.enableStatus(this.loadMentionNotifications, "loadMentionNotifications");
    this.enableStatus(this.loadChatActorStatus, "loadChatActorStatus");
    this.enableStatus(this.loadConvoList, "loadConvoList");
    this.enableStatus(this.loadConvoRequestList, "loadConvoRequestList");
    this.enableStatus(this.loadConvo, by("loadConvo"));
    this.enableStatus(this.loadConvoMembers, by("loadConvoMembers"));
    this.enableStatus(this.loadConvoMessages, by("loadConvoMessages"));
    this.enableStatus(this.loadPostLikes, by("loadPostLikes"), WITH_CURSOR);
    this.enableStatus(this.loadPostQuotes, by("loadPostQuotes"), WITH_CURSOR);
    this.enableStatus(this.loadPostReposts, by("loadPostReposts"), WITH_CURSOR);
    this.enableStatus(this.loadProfileFollowers, by("loadProfileFollowers"), WITH_CURSOR);
    this.enableStatus(this.loadProfileFollows, by("loadProfileFollows"), WITH_CURSOR);
    this.enableStatus(this.loadKnownFollowers, by("loadKnownFollowers"), WITH_CURSOR);
    this.enableStatus(this.loadGifs, by("loadGifs"), WITH_CURSOR);
    this.enableStatus(this.loadDrafts, "loadDrafts");
    this.enableStatus(this.loadBlockedProfiles, "loadBlockedProfiles", WITH_CURSOR);
    this.enableStatus(this.loadMutedProfiles, "loadMutedProfiles", WITH_CURSOR);

    // Their callers want to hear of every failure.
    this.enableStatus(
      this.loadNextAuthorFeedPage,
      (did, type) => `loadNextAuthorFeedPage-${did}-${type}`,
      OUTSPOKEN,
    );
    // Tag and sort both enter the id, so two orders of one tag have separate statuses:
    // `loadHashtagFeed-cats-top` and `loadHashtagFeed-cats-latest`.
    this.enableStatus(this.loadHashtagFeed, (tag, sort) => `loadHashtagFeed-${tag}-${sort}`, OUTSPOKEN);
    this.enableStatus(this.loadBookmarks, "loadBookmarks", OUTSPOKEN);
    this.enableStatus(this.loadPinnedItems, "loadPinnedItems", OUTSPOKEN);
    this.enableStatus(this.loadFeedGenerator, by("loadFeedGenerator"), OUTSPOKEN);
    this.enableStatus(this.loadList, by("loadList"), OUTSPOKEN);
    this.enableStatus(this.loadListMembers, by("loadListMembers"), OUTSPOKEN);
    this.enableStatus(this.loadActorFeeds, by("loadActorFeeds"), OUTSPOKEN);
    this.enableStatus(this.loadActorLists, by("loadActorLists"), OUTSPOKEN);
    this.enableStatus(this.loadListsWithMembershipForActor, by("loadListsWithMembershipForActor"), OUTSPOKEN);
    this.enableStatus(this.loadCurrentUserLists, "loadCurrentUserLists", OUTSPOKEN);
    this.enableStatus(this.loadLabelerInfo, by("loadLabelerInfo"), OUTSPOKEN);
    this.enableStatus(this.loadProfileChatStatus, by("loadProfileChatStatus"), OUTSPOKEN);
  }

  /** Puts a status-tracking wrapper in the place of one of the loaders. */
  enableStatus<Arguments extends unknown[], Result>(
    loader: (...args: Arguments) => Promise<Result>,
    requestId: string | ((...args: Arguments) => string),
    { passesOnRefusals = false, hasCursorOption = false }: StatusOptions = {},
  ): void {
    // Takes the same arguments as the loader, but may resolve to undefined, since a failure can be
    // swallowed.
    const tracked = (...args: Arguments): Promise<Result | undefined> => {
      const id = typeof requestId === "string" ? requestId : requestId(...args);
      // Options, where given, come last. `Object` turns a missing argument into an empty object
      // and a string into a wrapper without `cursor` or `reload`, so both read as no options.
      // `loadPostLikes(uri)` therefore replaces its list, while `loadConvoMessages(id)` doesn't
      // unless it is given `reload: true`.
      const options: { reload?: boolean; cursor?: string } = Object(args.at(-1));
      return this.#tracker.run(id, () => loader(...args), {
        passesOnRefusals,
        // Goes through the wrapper again with the same arguments, so the repeat is tracked under
        // the same id.
        retry: () => tracked(...args),
        replacesList: hasCursorOption ? !options.cursor : options.reload === true,
      });
    };
    // Finds the member by identity, so the loader must be passed exactly as it stands on the
    // instance. A function that isn't found there is left alone.
    const name = Object.keys(this).find((key) => Reflect.get(this, key) === loader);
    if (name) Object.assign(this, { [name]: tracked });
  }

  /** Asks once more for what has failed under this id. */
  tryAgain(requestId: string): Promise<void> {
    // The id must match the one built at wrapping, character for character.
    return this.#tracker.tryAgain(requestId);
  }

  getStatus(requestId: string): RequestStatus {
    return { loading: this.statusStore.getLoading(requestId), error: this.statusStore.getError(requestId) };
  }
}
