/*
 * Keeps lists of pending changes and derives from them, together with the objects in the data
 * store, what is to be shown. Adding a change appends it to a list held in a signal and returns an
 * id; removing it takes that id and, for the keyed lists, the same key. The computed maps read
 * both the stored object and its pending list, so a change to either one leads to a new result.
 * The rules for a single change come from patches.ts, and this class folds them over the object in
 * the order of adding. Preferences and the current user have no computed map here: callers pass
 * the value to the apply methods.
 */
import { updateAuthors } from "../core/dataHelpers.ts";
import { ComputedMap, ReactiveStore, Signal, SignalMap, untrack } from "../core/signals.ts";
import type { ChatMessage, ConvoView, Post, Profile } from "../core/wire.ts";
import type { DataStore } from "./dataStore.ts";
import * as patching from "./patches.ts";
import type { Preferences } from "./preferences.ts";

/** A pending change; `id` is never used twice. */
export interface Patch<Body> {
  id: number;
  body: Body;
}

/**
 * Arrays stand in the order of adding and are replaced, not mutated, so that the signal gets a new
 * value to report.
 */
type PatchMap<Body> = SignalMap<string, readonly Patch<Body>[]>;
type PatchList<Body> = Signal.State<readonly Patch<Body>[]>;

/** What a patch applies to can be told by its DID. */
type ProfileLike = Pick<Profile, "viewer" | "followersCount"> & { did: string };

/**
 * The optimistic changes, and the stored objects seen through them. Who adds a patch removes it when the
 * server call has ended and the confirmed object is stored, so that the view never falls back.
 */
export class PatchStore extends ReactiveStore {
  readonly $postPatches: PatchMap<patching.PostPatch> = new SignalMap();
  readonly $profilePatches: PatchMap<patching.ProfilePatch> = new SignalMap();
  readonly $messagePatches: PatchMap<patching.MessagePatch> = new SignalMap();
  readonly $convoPatches: PatchMap<patching.ConvoPatch> = new SignalMap();
  /**
   * No computed map here covers these; the list is exposed beside applyAuthorFeedPatch, which
   * takes one body at a time.
   */
  readonly $authorFeedPatches: PatchMap<patching.AuthorFeedPatch> = new SignalMap();
  readonly $preferencePatches = new Signal.State<readonly Patch<patching.PreferencePatch>[]>([]);
  readonly $currentUserPatches = new Signal.State<readonly Patch<patching.CurrentUserPatch>[]>([]);

  /**
   * A patch for an object that isn't stored yet shows nothing: the missing value passes through.
   * The patch stays in its list and takes effect once the object arrives.
   */
  readonly $patchedPosts: ComputedMap<string, Post | null>;
  readonly $patchedProfiles: ComputedMap<string, Profile | null>;
  readonly $patchedDetailedProfiles: ComputedMap<string, Profile | null>;
  readonly $patchedMessages: ComputedMap<string, ChatMessage | null>;
  readonly $patchedConvos: ComputedMap<string, ConvoView | null>;

  /**
   * All lists draw on this one counter. The first id is 0, so callers must not test an id for
   * truthiness.
   */
  #nextId = 0;

  constructor(dataStore: DataStore) {
    super("patchStore");
    this.$patchedPosts = new ComputedMap((uri) => {
      const post = dataStore.$posts.get(uri);
      // This result also depends on the pending profile patches, because applyPostPatches reads
      // them for authors: following someone changes their posts too.
      return post && this.applyPostPatches(post, this.$postPatches.get(uri) ?? []);
    });
    this.$patchedProfiles = new ComputedMap((did) => {
      const profile = dataStore.$profiles.get(did);
      return profile && this.applyProfilePatches(profile);
    });
    // Shares the list in $profilePatches with the map above, so one patch shows in both views of
    // an account.
    this.$patchedDetailedProfiles = new ComputedMap((did) => {
      const profile = dataStore.$detailedProfiles.get(did);
      return profile && this.applyProfilePatches(profile);
    });
    this.$patchedMessages = new ComputedMap((id) => {
      const message = dataStore.$messages.get(id);
      return message && reduce(message, this.$messagePatches.get(id), this.applyMessagePatch);
    });
    this.$patchedConvos = new ComputedMap((id) => {
      const convo = dataStore.$convos.get(id);
      return convo && this.applyConvoPatches(convo);
    });
  }

  // Recording and removing. Untracked, so that an effect may do it.

  #add<Body>($patches: PatchMap<Body>, key: string, body: Body): number {
    const id = this.#nextId++;
    // A tracked read would make an effect that adds a patch depend on the list it writes, and so
    // run again because of its own write.
    const pending = untrack(() => $patches.get(key)) ?? [];
    // Later changes must come last. With addLike and then removeLike pending on a post with 10
    // likes, the fold gives 11 and then 10 again.
    $patches.set(key, [...pending, { id, body }]);
    return id;
  }
  #remove<Body>($patches: PatchMap<Body>, key: string, id: number): void {
    const pending = untrack(() => $patches.get(key)) ?? [];
    // An id that is already gone leaves the signal alone, so nothing is recomputed. After the last
    // removal the key keeps an empty list, which folds to the stored object itself.
    if (pending.some((patch) => patch.id === id)) $patches.set(key, without(pending, id));
  }
  #addToList<Body>($patches: PatchList<Body>, body: Body): number {
    const id = this.#nextId++;
    $patches.set([...untrack(() => $patches.get()), { id, body }]);
    return id;
  }
  #removeFromList<Body>($patches: PatchList<Body>, id: number): void {
    const pending = untrack(() => $patches.get());
    if (pending.some((patch) => patch.id === id)) $patches.set(without(pending, id));
  }

  addPostPatch(postUri: string, body: patching.PostPatch): number {
    return this.#add(this.$postPatches, postUri, body);
  }
  removePostPatch(postUri: string, id: number): void {
    this.#remove(this.$postPatches, postUri, id);
  }
  addProfilePatch(did: string, body: patching.ProfilePatch): number {
    return this.#add(this.$profilePatches, did, body);
  }
  removeProfilePatch(did: string, id: number): void {
    this.#remove(this.$profilePatches, did, id);
  }
  addMessagePatch(messageId: string, body: patching.MessagePatch): number {
    return this.#add(this.$messagePatches, messageId, body);
  }
  removeMessagePatch(messageId: string, id: number): void {
    this.#remove(this.$messagePatches, messageId, id);
  }
  addConvoPatch(convoId: string, body: patching.ConvoPatch): number {
    return this.#add(this.$convoPatches, convoId, body);
  }
  removeConvoPatch(convoId: string, id: number): void {
    this.#remove(this.$convoPatches, convoId, id);
  }
  addAuthorFeedPatch(feedKey: string, body: patching.AuthorFeedPatch): number {
    return this.#add(this.$authorFeedPatches, feedKey, body);
  }
  removeAuthorFeedPatch(feedKey: string, id: number): void {
    this.#remove(this.$authorFeedPatches, feedKey, id);
  }
  addPreferencePatch(body: patching.PreferencePatch): number {
    return this.#addToList(this.$preferencePatches, body);
  }
  removePreferencePatch(id: number): void {
    this.#removeFromList(this.$preferencePatches, id);
  }
  addCurrentUserPatch(body: patching.CurrentUserPatch): number {
    return this.#addToList(this.$currentUserPatches, body);
  }
  removeCurrentUserPatch(id: number): void {
    this.#removeFromList(this.$currentUserPatches, id);
  }

  hasPendingProfilePatch(
    did: string,
    types: patching.ProfilePatch["type"] | readonly patching.ProfilePatch["type"][],
  ): boolean {
    // Flattening turns both a single type and a list of types into one flat list.
    const wanted = [types].flat();
    return (this.$profilePatches.get(did) ?? []).some((patch) => wanted.includes(patch.body.type));
  }

  // Applying one patch

  readonly applyPostPatch = patching.applyPostPatch;
  /**
   * These functions don't use `this`, so they can be handed to reduce without binding.
   */
  readonly applyProfilePatch = patching.applyProfilePatch;
  readonly applyMessagePatch = patching.applyMessagePatch;
  readonly applyConvoPatch = patching.applyConvoPatch;
  readonly applyPreferencePatch = patching.applyPreferencePatch;
  readonly applyCurrentUserPatch = patching.applyCurrentUserPatch;
  readonly applyAuthorFeedPatch = patching.applyAuthorFeedPatch;

  // Applying what is pending. A value without a pending change comes back as the same object.

  applyPostPatches<T extends Post>(post: T, patches: readonly Patch<patching.PostPatch>[]): T {
    const patched = reduce(post, patches, this.applyPostPatch<T>);
    // The post's own patches are done by now; what is pending for an author is looked up by that
    // author's DID.
    return updateAuthors(patched, (author) => this.applyProfilePatches(author));
  }
  applyProfilePatches<T extends ProfileLike>(
    profile: T,
    patches: readonly Patch<patching.ProfilePatch>[] | null = this.$profilePatches.get(profile.did),
  ): T {
    return reduce(profile, patches, this.applyProfilePatch<T>);
  }
  applyConvoPatches(
    convo: ConvoView,
    patches: readonly Patch<patching.ConvoPatch>[] | null = this.$convoPatches.get(convo.id),
  ): ConvoView {
    return reduce(convo, patches, this.applyConvoPatch);
  }
  /** A change that these preferences don't allow is left out: its write reports why. */
  applyPreferencePatches(
    preferences: Preferences,
    patches: readonly Patch<patching.PreferencePatch>[] = this.$preferencePatches.get(),
  ): Preferences {
    return reduce(preferences, patches, (patched, body) => {
      try {
        return this.applyPreferencePatch(patched, body);
      } catch (error) {
        if (error instanceof patching.UnknownPatchTypeError) throw error;
        // Goes on from the value before the failed change. If the second of three changes throws,
        // the result shows the first and the third.
        return patched;
      }
    });
  }
  applyCurrentUserPatches(
    user: Profile | null,
    patches: readonly Patch<patching.CurrentUserPatch>[] = this.$currentUserPatches.get(),
  ): Profile | null {
    // Without a user the result is null, whatever is pending.
    return user && reduce(user, patches, this.applyCurrentUserPatch);
  }
}

function without<Body>(patches: readonly Patch<Body>[], id: number): readonly Patch<Body>[] {
  return patches.filter((patch) => patch.id !== id);
}

function reduce<Value, Body>(
  value: Value,
  patches: readonly Patch<Body>[] | null,
  apply: (value: Value, body: Body) => Value,
): Value {
  // Each step gets the result of the one before. Null, from a key that never had a patch, counts
  // as an empty list.
  return (patches ?? []).reduce((patched, patch) => apply(patched, patch.body), value);
}
