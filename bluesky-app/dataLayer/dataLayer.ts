/*
 * Builds the parts that hold, load and change one account's data and wires them to one another.
 * The constructor makes them in the order of what they need: session state, the store, the patches
 * over it, then loaders and views that work on those same instances. Declarative comes last, since
 * it reads the views and calls the loaders when a view is empty. The mutations are reached through
 * a dynamic import instead of being built here.
 */
import { EventEmitter } from "../core/eventEmitter.ts";
import { loadedLater, loadModule, type Operations } from "../core/utils.ts";
import type { Api } from "../network/api.ts";
import type { IdentityResolver } from "../network/atproto.ts";
import type { Constellation } from "../network/constellation.ts";
import { DataStore } from "./dataStore.ts";
import { Declarative } from "./declarative.ts";
import { Derived } from "./derived.ts";
import type { HiddenFeedItemsStore } from "./hiddenFeedItemsStore.ts";
import type { DraftMediaStorage } from "./mutations/deps.ts";
import type { Mutations } from "./mutations.ts";
import { PatchStore } from "./patchStore.ts";
import type { PreferencesProvider } from "./preferencesProvider.ts";
import type { AuthorFeedType } from "./requests/feedLoaders.ts";
import { Requests } from "./requests.ts";
import { createSessionState, type SessionState } from "./sessionState.ts";

/**
 * The one object through which screens and services reach account data: `derived` to draw, `declarative` to
 * have something, `requests` to load, `mutations` to write. Announces "feedLoaded" before a feed's page shows,
 * so that plugins can say what to hide. One a page load: another account means another page.
 */
export class DataLayer extends EventEmitter {
  readonly api: Api;
  readonly identityResolver: IdentityResolver;
  readonly draftMediaStore: DraftMediaStorage;
  readonly isAuthenticated: boolean;
  readonly sessionState: SessionState;
  readonly dataStore: DataStore;
  readonly patchStore: PatchStore;
  readonly preferencesProvider: PreferencesProvider;
  readonly hiddenFeedItemsStore: HiddenFeedItemsStore;
  readonly requests: Requests;
  readonly mutations: Operations<Mutations> & { setSelectedFeedUri(feedUri: string): void };
  readonly derived: Derived;
  readonly declarative: Declarative;

  constructor(
    api: Api,
    preferencesProvider: PreferencesProvider,
    identityResolver: IdentityResolver,
    draftMediaStore: DraftMediaStorage,
    hiddenFeedItemsStore: HiddenFeedItemsStore,
    constellation: Constellation,
  ) {
    super();
    this.api = api;
    this.identityResolver = identityResolver;
    this.draftMediaStore = draftMediaStore;
    this.isAuthenticated = api.isAuthenticated;
    // Signed out, `api.session` isn't read and the session state is made from null.
    this.sessionState = createSessionState(api.isAuthenticated ? api.session : null);
    // The store's constructor takes `$selectedFeedUri` out of the session state, so that has to
    // exist first.
    this.dataStore = new DataStore(this.sessionState);
    this.patchStore = new PatchStore(this.dataStore);
    this.preferencesProvider = preferencesProvider;
    this.hiddenFeedItemsStore = hiddenFeedItemsStore;
    // `this` is handed over half built: `mutations`, `derived` and `declarative` are still
    // undefined here, so the constructor of Requests can't rely on them.
    this.requests = new Requests(
      api,
      this.dataStore,
      preferencesProvider,
      draftMediaStore,
      this,
      constellation,
    );
    // The import of Mutations at the top is type-only, so it is this call that brings the module's
    // code in.
    const loadMutations = async () => {
      const { Mutations } = await loadModule(() => import("./mutations.ts"));
      return new Mutations(
        api,
        this.dataStore,
        this.patchStore,
        preferencesProvider,
        identityResolver,
        draftMediaStore,
      );
    };
    // Choosing a tab writes one signal of the store and needs nothing from the mutations module,
    // so it is given directly.
    this.mutations = loadedLater(loadMutations, {
      setSelectedFeedUri: (feedUri: string) => this.dataStore.$selectedFeedUri.set(feedUri),
    });
    this.derived = new Derived(
      this.dataStore,
      this.patchStore,
      preferencesProvider,
      hiddenFeedItemsStore,
      this.isAuthenticated,
      draftMediaStore,
      this.isAuthenticated ? api.session.did : null,
    );
    this.declarative = new Declarative(this.derived, this.requests);
  }

  /**
   * A feed that was loaded and turned out empty counts as cached too: the test is for null, not
   * for a length.
   */
  hasCachedFeed(feedURI: string): boolean {
    return this.dataStore.$feeds.get(feedURI) !== null;
  }
  /**
   * The key has to be put together just as in the store: "did:plc:abc" with "posts" gives
   * "did:plc:abc-posts".
   */
  hasCachedAuthorFeed(profileDid: string, feedType: AuthorFeedType): boolean {
    return this.dataStore.$authorFeeds.get(`${profileDid}-${feedType}`) !== null;
  }
}
