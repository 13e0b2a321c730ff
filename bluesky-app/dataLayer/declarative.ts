import { untrack } from "../core/signals.ts";
import { TimeoutError, withTimeout } from "../core/utils.ts";
import { isPassing } from "../network/api.ts";
import type { Derived } from "./derived.ts";
import type { Requests } from "./requests.ts";

/** How long the chat service may take before a conversation that is known opens without its answer. */
const KNOWN_CONVO_PATIENCE_MS = 5000;

/**
 * Gives an object, loading it when it isn't there yet. What comes back is a snapshot; who needs to follow
 * changes reads the view itself.
 */
export class Declarative {
  readonly derived: Derived;
  readonly requests: Requests;
  readonly #running = new Map<string, Promise<unknown>>();

  constructor(derived: Derived, requests: Requests) {
    this.derived = derived;
    this.requests = requests;
  }

  /** For what several parts of the client ask at once when it starts. */
  #loadOnce(name: string, load: () => Promise<unknown>): Promise<unknown> {
    const running = this.#running.get(name) ?? load().finally(() => this.#running.delete(name));
    this.#running.set(name, running);
    return running;
  }

  /** Untracked: the effect that asks must not run again with what it made load. */
  async #ensure<T>(read: () => T, load: () => Promise<unknown>, notFound: string): Promise<NonNullable<T>> {
    let found = untrack(read) ?? null;
    if (found === null) {
      await untrack(load);
      found = untrack(read) ?? null;
    }
    if (found === null) throw new Error(notFound);
    return found;
  }

  /** One entry for each key, null where loading didn't help. */
  async #ensureAll<T>(
    keys: readonly string[],
    read: (key: string) => T,
    load: (missing: string[]) => Promise<unknown>,
  ): Promise<T[]> {
    const missing = untrack(() => keys.filter((key) => (read(key) ?? null) === null));
    if (missing.length > 0) await untrack(() => load(missing));
    return untrack(() => keys.map(read));
  }

  #readProfile(did: string) {
    return this.derived.$hydratedDetailedProfiles.get(did) ?? this.derived.$hydratedProfiles.get(did);
  }

  /** A profile that the app view couldn't give in full is asked for again, and given if that doesn't help. */
  async ensureCurrentUser() {
    const read = () => this.derived.$currentUser.get();
    const load = () => this.#loadOnce("current user", () => this.requests.loadCurrentUser());
    if (untrack(read)?.isPartial) await untrack(load);
    return this.#ensure(read, load, "Current user not found");
  }
  ensureProfile(did: string) {
    return this.#ensure(
      () => this.#readProfile(did),
      () => this.requests.loadDetailedProfile(did),
      "Profile not found",
    );
  }
  ensureDetailedProfile(did: string) {
    return this.#ensure(
      () => this.derived.$hydratedDetailedProfiles.get(did),
      () => this.requests.loadDetailedProfile(did),
      "Profile not found",
    );
  }
  ensureProfiles(dids: readonly string[]) {
    return this.#ensureAll(
      dids,
      (did) => this.#readProfile(did),
      (missing) => this.requests.loadDetailedProfiles(missing),
    );
  }
  ensureDetailedProfiles(dids: readonly string[]) {
    return this.#ensureAll(
      dids,
      (did) => this.derived.$hydratedDetailedProfiles.get(did),
      (missing) => this.requests.loadDetailedProfiles(missing),
    );
  }
  ensurePosts(uris: readonly string[]) {
    return this.#ensureAll(
      uris,
      (uri) => this.derived.$hydratedPosts.get(uri),
      (missing) => this.requests.loadPosts(missing),
    );
  }
  ensureKnownFollowers(did: string) {
    return this.#ensure(
      () => this.derived.$knownFollowers.get(did),
      () => this.requests.loadKnownFollowers(did),
      "Known followers not found",
    );
  }
  ensureProfileFollows(did: string) {
    return this.#ensure(
      () => this.derived.$profileFollows.get(did),
      () => this.requests.loadProfileFollows(did),
      "Profile follows not found",
    );
  }
  ensurePostThread(uri: string) {
    return this.#ensure(
      () => this.derived.$hydratedPostThreads.get(uri),
      () => this.requests.loadPostThread(uri),
      "Post thread not found",
    );
  }
  ensurePost(uri: string) {
    return this.#ensure(
      () => this.derived.$hydratedPosts.get(uri),
      () => this.requests.loadPost(uri),
      "Post not found",
    );
  }
  ensureFeedGenerator(uri: string) {
    return this.#ensure(
      () => this.derived.$feedGenerators.get(uri),
      () => this.requests.loadFeedGenerator(uri),
      "Feed generator not found",
    );
  }
  ensureList(uri: string) {
    return this.#ensure(
      () => this.derived.$lists.get(uri),
      () => this.requests.loadList(uri),
      "List not found",
    );
  }
  ensureStarterPack(uri: string) {
    return this.#ensure(
      () => this.derived.$starterPacks.get(uri),
      () => this.requests.loadStarterPack(uri),
      "Starter pack not found",
    );
  }
  ensureConvo(convoId: string) {
    return this.#ensure(
      () => this.derived.$convos.get(convoId),
      () => this.requests.loadConvo(convoId),
      "Conversation not found",
    );
  }
  /** Asks although one is known, which takes its place only while no answer comes: other devices can have left it. */
  async ensureConvoForProfile(did: string) {
    const { $convoForProfile, $profileChatStatus } = this.derived;
    const known = untrack(() => $convoForProfile.get(did) ?? $profileChatStatus.get(did)?.convo);
    const load = () => untrack(() => this.requests.loadConvoForProfile(did));
    try {
      const id = await (known ? withTimeout(load, KNOWN_CONVO_PATIENCE_MS) : load());
      return await this.ensureConvo(id);
    } catch (error) {
      if (known && (isPassing(error) || error instanceof TimeoutError)) return known;
      throw error;
    }
  }
  ensurePinnedItems() {
    return this.#ensure(
      () => this.derived.$hydratedPinnedItems.get(),
      () => this.#loadOnce("pinned items", () => this.requests.loadPinnedItems()),
      "Pinned items not found",
    );
  }
  ensureConvoList() {
    return this.#ensure(
      () => this.derived.$convoList.get(),
      () => this.requests.loadConvoList(),
      "Conversation list not found",
    );
  }
  ensureConvoRequestList() {
    return this.#ensure(
      () => this.derived.$convoRequestList.get(),
      () => this.requests.loadConvoRequestList(),
      "Conversation request list not found",
    );
  }
}
