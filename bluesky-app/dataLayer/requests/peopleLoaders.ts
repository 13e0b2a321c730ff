/*
 * Loads, one page per call, the people who liked or reposted a post, follow an account, are
 * followed by it, or are blocked or muted, and also the posts that quote a post. Each loader hands
 * loadPage a store, the name of the answer's items field, an API call and a way to keep the items.
 * The page is written last, so a failed request leaves the collection as it was.
 */
import { type CollectionStore, type Page, writePageToCollection } from "./collections.ts";
import type { PostLoaderDeps } from "./deps.ts";

export interface CursorOptions {
  /** Of the wanted page. Without it the first page replaces what is loaded. */
  cursor?: string;
}
/**
 * The labelers go with each request, a cursor just with those for later pages.
 */
interface RequestOptions {
  cursor?: string;
  labelers: string[];
}

/** The people around a post or an account. */
export function createPeopleLoaders(deps: PostLoaderDeps) {
  const { api, dataStore, requireLabelers, _storePostsWithParents } = deps;

  /** One page of a list whose reader keeps the cursor; what the page names is stored before the page. */
  async function loadPage<ItemKey extends string, Item>(
    { cursor }: CursorOptions,
    itemsField: ItemKey,
    store: { $store: CollectionStore<ItemKey, Item>; key?: string },
    request: (options: RequestOptions) => Promise<Page<ItemKey, Item>>,
    keep: (items: Item[], labelers: string[]) => void | Promise<void>,
  ): Promise<void> {
    const labelers = await requireLabelers();
    // An empty cursor is left out like a missing one; both ask for the first page.
    const page = await request({ ...(cursor ? { cursor } : {}), labelers });
    // Some keep functions return a promise. Without the await, quotes would be listed before their
    // posts are stored.
    await keep(page[itemsField] ?? [], labelers);
    // With the cursor "abc" the page is written with requestCursor "abc" and overwrite false;
    // without one, with an empty requestCursor and overwrite true.
    writePageToCollection(store.$store, itemsField, page, {
      key: store.key,
      requestCursor: cursor ?? "",
      overwrite: !cursor,
    });
  }

  function loadPostLikes(uri: string, options: CursorOptions = {}): Promise<void> {
    // A like wraps its person in actor, so the profiles are taken out for the store while the page
    // keeps the likes whole.
    return loadPage(
      options,
      "likes",
      { $store: dataStore.$postLikes, key: uri },
      (request) => api.getLikes(uri, request),
      (likes) => dataStore.setProfiles(likes.map((like) => like.actor)),
    );
  }

  function loadPostQuotes(uri: string, options: CursorOptions = {}): Promise<void> {
    // These items are posts, and the labelers are passed on because the posts that they answer are
    // requested too.
    return loadPage(
      options,
      "posts",
      { $store: dataStore.$postQuotes, key: uri },
      (request) => api.getQuotes(uri, request),
      (posts, labelers) => _storePostsWithParents(posts, labelers),
    );
  }

  function loadPostReposts(uri: string, options: CursorOptions = {}): Promise<void> {
    return loadPage(
      options,
      "repostedBy",
      { $store: dataStore.$postReposts, key: uri },
      (request) => api.getRepostedBy(uri, request),
      (profiles) => dataStore.setProfiles(profiles),
    );
  }

  function loadProfileFollowers(did: string, options: CursorOptions = {}): Promise<void> {
    return loadPage(
      options,
      "followers",
      { $store: dataStore.$profileFollowers, key: did },
      (request) => api.getFollowers(did, request),
      (profiles) => dataStore.setProfiles(profiles),
    );
  }

  function loadKnownFollowers(did: string, options: CursorOptions = {}): Promise<void> {
    // The items field is "followers" here as well; the store and the API call are what differ from
    // loadProfileFollowers.
    return loadPage(
      options,
      "followers",
      { $store: dataStore.$knownFollowers, key: did },
      (request) => api.getKnownFollowers(did, request),
      (profiles) => dataStore.setProfiles(profiles),
    );
  }

  function loadProfileFollows(did: string, options: CursorOptions = {}): Promise<void> {
    return loadPage(
      options,
      "follows",
      { $store: dataStore.$profileFollows, key: did },
      (request) => api.getFollows(did, request),
      (profiles) => dataStore.setProfiles(profiles),
    );
  }

  function loadBlockedProfiles(options: CursorOptions = {}): Promise<void> {
    // The request names no account, so the collection has no key either. The same holds for muted
    // profiles.
    return loadPage(
      options,
      "blocks",
      { $store: dataStore.$blockedProfiles },
      (request) => api.getBlocks(request),
      (profiles) => dataStore.setProfiles(profiles),
    );
  }

  function loadMutedProfiles(options: CursorOptions = {}): Promise<void> {
    return loadPage(
      options,
      "mutes",
      { $store: dataStore.$mutedProfiles },
      (request) => api.getMutes(request),
      (profiles) => dataStore.setProfiles(profiles),
    );
  }

  return {
    loadPostLikes,
    loadPostQuotes,
    loadPostReposts,
    loadProfileFollowers,
    loadKnownFollowers,
    loadProfileFollows,
    loadBlockedProfiles,
    loadMutedProfiles,
  };
}
