import { type CollectionStore, type Page, readCollection, writePageToCollection } from "./collections.ts";
import type { LoaderDeps } from "./deps.ts";
import type { PageOptions } from "./feedLoaders.ts";

/** The next page of a list, unless all of it is loaded. */
async function loadNextPage<ItemKey extends string, Item>(
  { reload = false, limit = 50 }: PageOptions,
  itemsField: ItemKey,
  { $store, key }: { $store: CollectionStore<ItemKey, Item>; key: string },
  request: (options: { limit: number; cursor?: string }) => Promise<Page<ItemKey, Item>>,
  keep: (items: Item[]) => void,
): Promise<void> {
  const loaded = readCollection($store, key);
  if (loaded && !loaded.cursor && !reload) return;
  const cursor = reload ? "" : (loaded?.cursor ?? "");
  const page = await request({ limit, ...(cursor ? { cursor } : {}) });
  keep(page[itemsField] ?? []);
  writePageToCollection($store, itemsField, page, { key, requestCursor: cursor, overwrite: reload });
}

/** Lists and feeds by their maker, and who is on a list. */
export function createListLoaders(deps: LoaderDeps) {
  const { api, dataStore } = deps;

  function loadListMembers(listUri: string, options: PageOptions = {}): Promise<void> {
    return loadNextPage(
      options,
      "items",
      { $store: dataStore.$listMembers, key: listUri },
      (request) => api.getList(listUri, request),
      (items) => dataStore.setProfiles(items.map((item) => item.subject)),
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
      },
    );
  }

  function loadActorLists(did: string, options: PageOptions = {}): Promise<void> {
    return loadNextPage(
      options,
      "lists",
      { $store: dataStore.$actorLists, key: did },
      async (request) => {
        const page = await api.getActorLists(did, request);
        return { ...page, lists: page.lists.map((list) => dataStore.setList(list)) };
      },
      () => {},
    );
  }

  /** The reader's own lists, each with whether the actor is on it. */
  function loadListsWithMembershipForActor(did: string, options: PageOptions = {}): Promise<void> {
    return loadNextPage(
      options,
      "listsWithMembership",
      { $store: dataStore.$listsWithMembershipByActor, key: did },
      async (request) => {
        const page = await api.getListsWithMembership(did, request);
        const changes = dataStore.recentMembershipChanges.of(did);
        const entries = page.listsWithMembership.map((entry) =>
          changes.reduce((latest, apply) => apply(latest), entry),
        );
        return { ...page, listsWithMembership: entries };
      },
      () => {},
    );
  }

  async function loadCurrentUserLists({ reload = false }: Pick<PageOptions, "reload"> = {}): Promise<void> {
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
