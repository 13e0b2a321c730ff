/*
 * Joins the write operations of posts, profiles, lists, preferences, threads and chat into one
 * class. The constructor builds one set of dependencies and passes it to the base class, which is
 * made from the combined factories. The operations therefore share one queue and one map of
 * unanswered changes. The same stores and helpers stay readable as fields of the instance.
 */
import { classWith, loadedLater, loadModule } from "../core/utils.ts";
import type { Api } from "../network/api.ts";
import type { IdentityResolver } from "../network/atproto.ts";
import type { DataStore } from "./dataStore.ts";
import { KeyedQueue } from "./keyedQueue.ts";
import { createChatMutations } from "./mutations/chat.ts";
import type { DraftMediaStorage, MutationDeps } from "./mutations/deps.ts";
import { createListMutations } from "./mutations/lists.ts";
import { createOwnProfileMutations } from "./mutations/ownProfile.ts";
import { createPostMutations } from "./mutations/posts.ts";
import { createPreferenceMutations } from "./mutations/preferences.ts";
import { createProfileMutations } from "./mutations/profiles.ts";
import { createThreadMutations } from "./mutations/threads.ts";
import type { PatchStore } from "./patchStore.ts";
import type { PostCreator } from "./posting/postCreator.ts";
import type { PreferencesProvider } from "./preferencesProvider.ts";

/**
 * Spread into one object, so names must differ between the groups: of two operations with the same
 * name the later group's would win.
 */
const createOperations = (deps: MutationDeps) => ({
  ...createPostMutations(deps),
  ...createProfileMutations(deps),
  ...createOwnProfileMutations(deps),
  ...createListMutations(deps),
  ...createPreferenceMutations(deps),
  ...createThreadMutations(deps),
  ...createChatMutations(deps),
});

/** The code that writes posts is loaded with the first one. */
function createLazyPostCreator(
  api: Api,
  identityResolver: IdentityResolver,
): Pick<PostCreator, "createThread"> {
  // The module is imported inside the callback and the creator is built there, so neither happens
  // when Mutations is constructed.
  return loadedLater(async () => {
    const { PostCreator } = await loadModule(() => import("./posting/postCreator.ts"));
    return new PostCreator(api, identityResolver);
  });
}

/**
 * Where the client writes. An operation completes when the server has confirmed the change and the store
 * shows it; it fails with the error of the step that failed and tells nobody else: callers do.
 */
export class Mutations extends classWith(createOperations) {
  readonly api: Api;
  readonly dataStore: DataStore;
  readonly patchStore: PatchStore;
  readonly preferencesProvider: PreferencesProvider;
  readonly draftMediaStore: DraftMediaStorage;
  readonly postCreator: Pick<PostCreator, "createThread">;

  constructor(
    api: Api,
    dataStore: DataStore,
    patchStore: PatchStore,
    preferencesProvider: PreferencesProvider,
    identityResolver: IdentityResolver,
    draftMediaStore: DraftMediaStorage,
  ) {
    // Kept in a variable because both the operations and the field below need the same creator,
    // and this can't be used before super has returned.
    const postCreator = createLazyPostCreator(api, identityResolver);
    // The queue and the map are made here, once for each instance. Separate queues for the groups
    // would let writes with the same key overtake each other.
    super({
      api,
      dataStore,
      patchStore,
      preferencesProvider,
      draftMediaStore,
      postCreator,
      identityResolver,
      queue: new KeyedQueue(),
      unanswered: new Map(),
    });
    this.api = api;
    this.dataStore = dataStore;
    this.patchStore = patchStore;
    this.preferencesProvider = preferencesProvider;
    this.draftMediaStore = draftMediaStore;
    this.postCreator = postCreator;
  }
}
