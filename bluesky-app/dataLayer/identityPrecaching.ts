/*
 * Watches the signals of the data store and the preferences, and hands each handle found there,
 * with its DID, to the handle cache. Maps that grow entry by entry are followed by key, so an
 * entry is looked at once. Search results, labelers and notifications are read anew as a whole
 * whenever their signal changes.
 */
import { INVALID_HANDLE, MISSING_HANDLE } from "../core/dataHelpers.ts";
import { effect, type SignalMap, untrack } from "../core/signals.ts";
import type { DataStore } from "./dataStore.ts";
import type { Preferences } from "./preferences.ts";

interface Identity {
  did: string;
  handle: string;
}

export interface HandleCache {
  setDidForHandle(handle: string, did: string): void;
}

export interface PrecachingSource {
  dataStore: Pick<
    DataStore,
    | "$posts"
    | "$embeddedPosts"
    | "$feedGenerators"
    | "$profileSearchResults"
    | "$searchTypeaheadResults"
    | "$notifications"
  >;
  preferencesProvider: { $preferences: { get(): Preferences | null } };
}

/**
 * Teaches the resolver the handles of all accounts that the data layer meets, so that a link by handle
 * opens without a request. Runs for the rest of the page's life.
 */
export function setUpIdentityPrecaching(dataLayer: PrecachingSource, identityResolver: HandleCache): void {
  const { dataStore, preferencesProvider } = dataLayer;

  // Takes null so that callers can pass on what has no identity. An error of the cache goes
  // through to the caller.
  const remember = (identity: Identity | null | undefined) => {
    if (!identity) return;
    const { handle, did } = identity;
    // Many accounts share these two, so they name nobody.
    if (handle === INVALID_HANDLE || handle === MISSING_HANDLE) return;
    identityResolver.setDidForHandle(handle, did);
  };

  const rememberAll = <Item>(
    items: Iterable<Item>,
    identityOf: (item: Item) => Identity | null | undefined,
    failure: string,
  ) => {
    for (const item of items) {
      // Declared outside the try so that the log can name the account. It is still undefined there
      // if identityOf itself threw.
      let identity: Identity | null | undefined;
      // Caught for each item, so one bad account doesn't cost the rest of the list.
      try {
        identity = identityOf(item);
        remember(identity);
      } catch (error) {
        console.error(failure, identity, error);
      }
    }
  };

  /** Looks only at keys that are new, and wakes for new keys, not for changed values. */
  const watchNewEntries = <Value>(
    maps: SignalMap<string, Value>[],
    identityOf: (value: Value) => Identity | null | undefined,
    failure: string,
  ) => {
    // Shared by the maps of one call: a post that is in both $posts and $embeddedPosts is handled
    // once, from whichever map is read first.
    const seen = new Set<string>();
    effect(() => {
      for (const map of maps) {
        for (const key of map.keys()) {
          if (seen.has(key)) continue;
          seen.add(key);
          // Reading the keys subscribes the effect to new ones. A tracked read of the value would
          // also wake it for each like or edit.
          const value = untrack(() => map.get(key));
          if (value) rememberAll([value], identityOf, failure);
        }
      }
    });
  };

  watchNewEntries(
    [dataStore.$posts, dataStore.$embeddedPosts],
    (post) => ("author" in post && "handle" in post.author ? post.author : null),
    "error when setting DID from post",
  );
  watchNewEntries(
    [dataStore.$feedGenerators],
    (generator) => generator.creator,
    "error when setting DID from feed generator",
  );
  effect(() => {
    for (const actor of dataStore.$profileSearchResults.get()?.actors ?? []) remember(actor);
  });
  effect(() => {
    for (const actor of dataStore.$searchTypeaheadResults.get()?.actors ?? []) remember(actor);
  });
  // Until the preferences are loaded the list is empty, but the read has subscribed the effect, so
  // it runs again when they come.
  effect(() => {
    const labelers = preferencesProvider.$preferences.get()?.labelerDefs ?? [];
    rememberAll(labelers, (labeler) => labeler.creator, "error when setting DID from labeler");
  });
  effect(() => {
    const notifications = dataStore.$notifications.get()?.notifications ?? [];
    rememberAll(notifications, ({ author }) => author, "error when setting DID from notification");
  });
}
