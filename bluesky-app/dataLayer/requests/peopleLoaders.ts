import type { Requests } from "../requests.ts";
import { type CollectionStore, type Page, writePageToCollection } from "./collections.ts";
import { storePostsWithParents } from "./postLoaders.ts";

export interface CursorOptions {
  /** Of the wanted page. Without it the first page replaces what is loaded. */
  cursor?: string;
}
interface RequestOptions {
  cursor?: string;
  labelers: string[];
}

/** One page of a list whose reader keeps the cursor; what the page names is stored before the page. */
async function loadPage<ItemKey extends string, Item>(
  requests: Requests,
  { cursor }: CursorOptions,
  itemsField: ItemKey,
  store: { $store: CollectionStore<ItemKey, Item>; key?: string },
  request: (options: RequestOptions) => Promise<Page<ItemKey, Item>>,
  keep: (items: Item[], labelers: string[]) => void | Promise<void>,
): Promise<void> {
  const labelers = await requests.requireLabelers();
  const page = await request({ ...(cursor ? { cursor } : {}), labelers });
  await keep(page[itemsField] ?? [], labelers);
  writePageToCollection(store.$store, itemsField, page, {
    key: store.key,
    requestCursor: cursor ?? "",
    overwrite: !cursor,
  });
}

export function loadPostLikes(requests: Requests, uri: string, options: CursorOptions): Promise<void> {
  const { api, dataStore } = requests;
  return loadPage(
    requests,
    options,
    "likes",
    { $store: dataStore.$postLikes, key: uri },
    (request) => api.getLikes(uri, request),
    (likes) => dataStore.setProfiles(likes.map((like) => like.actor)),
  );
}

export function loadPostQuotes(requests: Requests, uri: string, options: CursorOptions): Promise<void> {
  const { api, dataStore } = requests;
  return loadPage(
    requests,
    options,
    "posts",
    { $store: dataStore.$postQuotes, key: uri },
    (request) => api.getQuotes(uri, request),
    (posts, labelers) => storePostsWithParents(requests, posts, labelers),
  );
}

export function loadPostReposts(requests: Requests, uri: string, options: CursorOptions): Promise<void> {
  const { api, dataStore } = requests;
  return loadPage(
    requests,
    options,
    "repostedBy",
    { $store: dataStore.$postReposts, key: uri },
    (request) => api.getRepostedBy(uri, request),
    (profiles) => dataStore.setProfiles(profiles),
  );
}

export function loadProfileFollowers(requests: Requests, did: string, options: CursorOptions): Promise<void> {
  const { api, dataStore } = requests;
  return loadPage(
    requests,
    options,
    "followers",
    { $store: dataStore.$profileFollowers, key: did },
    (request) => api.getFollowers(did, request),
    (profiles) => dataStore.setProfiles(profiles),
  );
}

export function loadKnownFollowers(requests: Requests, did: string, options: CursorOptions): Promise<void> {
  const { api, dataStore } = requests;
  return loadPage(
    requests,
    options,
    "followers",
    { $store: dataStore.$knownFollowers, key: did },
    (request) => api.getKnownFollowers(did, request),
    (profiles) => dataStore.setProfiles(profiles),
  );
}

export function loadProfileFollows(requests: Requests, did: string, options: CursorOptions): Promise<void> {
  const { api, dataStore } = requests;
  return loadPage(
    requests,
    options,
    "follows",
    { $store: dataStore.$profileFollows, key: did },
    (request) => api.getFollows(did, request),
    (profiles) => dataStore.setProfiles(profiles),
  );
}

export function loadBlockedProfiles(requests: Requests, options: CursorOptions): Promise<void> {
  const { api, dataStore } = requests;
  return loadPage(
    requests,
    options,
    "blocks",
    { $store: dataStore.$blockedProfiles },
    (request) => api.getBlocks(request),
    (profiles) => dataStore.setProfiles(profiles),
  );
}

export function loadMutedProfiles(requests: Requests, options: CursorOptions): Promise<void> {
  const { api, dataStore } = requests;
  return loadPage(
    requests,
    options,
    "mutes",
    { $store: dataStore.$mutedProfiles },
    (request) => api.getMutes(request),
    (profiles) => dataStore.setProfiles(profiles),
  );
}
