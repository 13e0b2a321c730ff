/*
 * Loads lists, list members and feeds page by page into the data store. Each loader names a store,
 * a key in it and an API call, and loadNextPage does the rest: it reads the stored cursor,
 * requests a page, applies recent local changes where a record of them is given, lets the loader
 * store or filter the items, and writes the page. Since the cursor lives in the stored collection,
 * callers repeat the same call to get further, and pass reload to begin again.
 */
import type { ItemsChange } from "../dataStore.ts";
import type { RecentChanges } from "../recentChanges.ts";
import { type CollectionStore, type Page, readCollection, writePageToCollection } from "./collections.ts";
import type { LoaderDeps } from "./deps.ts";
import type { PageOptions } from "./feedLoaders.ts";

interface Listing<ItemKey extends string, Item> {
  $store: CollectionStore<ItemKey, Item>;
  key: string;
  /** What was done here and the answer may not know of. */
  recent?: RecentChanges<ItemsChange<Item>>;
}

/** The next page of a list, unless all of it is loaded. */
async function loadNextPage<ItemKey extends string, Item>(
  { reload = false, limit = 50 }: PageOptions,
  itemsField: ItemKey,
  { $store, key, recent }: Listing<ItemKey, Item>,
  request: (options: { limit: number; cursor?: string }) => Promise<Page<ItemKey, Item>>,
  store: (items: Item[]) => Item[],
): Promise<void> {
  const loaded = readCollection($store, key);
  // A stored collection without a cursor is complete, so a further call makes no request. A key
  // that was never loaded has no collection and passes.
  if (loaded && !loaded.cursor && !reload) return;
  const cursor = reload ? "" : (loaded?.cursor ?? "");
  const page = await request({ limit, ...(cursor ? { cursor } : {}) });
  const answered: Item[] = page[itemsField] ?? [];
  // The third argument is true for a first load or a reload, and false once a cursor was sent.
  const latest = recent ? recent.applyTo(key, answered, !cursor) : answered;
  // requestCursor is the cursor that was asked with; the one for the next call comes with the
  // page.
  writePageToCollection(
    $store,
    itemsField,
    { ...page, [itemsField]: store(latest) },
    { key, requestCursor: cursor, overwrite: reload },
  );
}

/** Lists and feeds by their maker, and who is on a list. */
export function createListLoaders(deps: LoaderDeps) {
  const { api, dataStore } = deps;

  function loadListMembers(listUri: string, options: PageOptions = {}): Promise<void> {
    return loadNextPage(
      options,
      "items",
      { $store: dataStore.$listMembers, key: listUri, recent: dataStore.recentMemberChanges },
      (request) => api.getList(listUri, request),
      (items) => {
        dataStore.setProfiles(items.map((item) => item.subject));
        return items;
      },
    );
  }

  function loadActorFeeds(did: string, options: PageOptions = {}): Promise<void> {
    return loadNextPage(
      options,
      "feeds",
      { $store: dataStore.$actorFeeds, key: did },
      (request) => api.getActorFeeds(did, request),
      (feeds) => {
        for (const feed of feeds) dataStore.$feedGenerators.set(feed.uri, feed);
        return feeds;
      },
    );
  }

  // The page is written with what setList returns for each list, not with the answer's own
  // objects.
  function loadActorLists(did: string, options: PageOptions = {}): Promise<void> {
    return loadNextPage(
      options,
      "lists",
      { $store: dataStore.$actorLists, key: did, recent: dataStore.recentListsChanges },
      (request) => api.getActorLists(did, request),
      (lists) => lists.map((list) => dataStore.setList(list)),
    );
  }

  /** The reader's own lists, each with whether the actor is on it. */
  function loadListsWithMembershipForActor(did: string, options: PageOptions = {}): Promise<void> {
    // An entry stays if $lists doesn't know its list or holds a value for it, so a page can end up
    // shorter than the limit.
    return loadNextPage(
      options,
      "listsWithMembership",
      {
        $store: dataStore.$listsWithMembershipByActor,
        key: did,
        recent: dataStore.recentMembershipChanges,
      },
      (request) => api.getListsWithMembership(did, request),
      // Null once deleted, which the answer may not know yet.
      (entries) =>
        entries.filter(({ list }) => !dataStore.$lists.has(list.uri) || dataStore.$lists.get(list.uri)),
    );
  }

  async function loadCurrentUserLists({ reload = false }: Pick<PageOptions, "reload"> = {}): Promise<void> {
    // Signed out, this does nothing; the session is read only after the check.
    if (api.isAuthenticated) await loadActorLists(api.session.did, { reload });
  }

  return {
    loadListMembers,
    loadActorFeeds,
    loadActorLists,
    loadCurrentUserLists,
    loadListsWithMembershipForActor,
  };
}
