import { createNotFoundPost, isEmptyPost, updateAuthors } from "../../core/dataHelpers.ts";
import type { HandleResolver } from "../../core/richText/facetHelpers.ts";
import { type Signal, type SignalMap, untrack } from "../../core/signals.ts";
import type { Api } from "../../network/api.ts";
import type { AccountChange, DataStore } from "../dataStore.ts";
import type { KeyedQueue } from "../keyedQueue.ts";
import { changeCount } from "../patches.ts";
import type { PatchStore } from "../patchStore.ts";
import type { PostCreator } from "../posting/postCreator.ts";
import type { PreferencesProvider } from "../preferencesProvider.ts";
import { writeForCertain } from "../writeForCertain.ts";

/** The device's own store of the images and videos of drafts, by local path. */
export interface DraftMediaStorage {
  /** `url` is null for a video; null in place of an entry: known to be missing. */
  readonly $media: Signal.State<Readonly<Record<string, { url: string | null } | null>>>;
  load(paths: readonly string[]): Promise<void>;
  save(path: string, source: Blob | string): Promise<void>;
  delete(path: string): Promise<void>;
  readBlob(path: string): Promise<Blob | null>;
}

/** What the write operations work with. */
export interface MutationDeps {
  api: Api;
  dataStore: DataStore;
  patchStore: PatchStore;
  preferencesProvider: PreferencesProvider;
  draftMediaStore: DraftMediaStorage;
  postCreator: Pick<PostCreator, "createThread">;
  identityResolver: HandleResolver;
  /** Server calls that undo each other share a key, so that the last tap wins. */
  queue: KeyedQueue;
  /** Relations whose last change got no answer, each with the record that it was about, where that is known. */
  unanswered: Map<string, string | null>;
}

export interface OptimisticWrite {
  /** Names what is changed, such as "like-" and the post's URI; its writes run one after another. */
  key: string;
  /** Names it more closely, where one change doesn't make another one of the same key pointless. */
  relation?: string;
  /** Records the patches, before anything is waited for, and returns what takes them away. */
  patch: () => () => void;
  /** Asks the server, then writes what it confirmed to the store without another wait. Can be repeated. */
  write: () => Promise<void>;
}

/**
 * Shows a change at once and makes it when its turn comes, unless the user has changed the same again by then.
 * The patch goes when the store shows the change or the write has failed, so that the view never falls back in
 * between.
 */
export function writeOptimistically(
  { queue }: Pick<MutationDeps, "queue">,
  { key, relation = key, patch, write }: OptimisticWrite,
): Promise<void> {
  const removePatch = patch();
  // The first write of a key begins at once, and an effect may have asked for it.
  return untrack(() =>
    queue.run(
      key,
      async (isOutdated) => {
        try {
          if (!isOutdated) await writeForCertain(write);
        } catch (error) {
          console.error(error);
          throw error;
        } finally {
          removePatch();
        }
      },
      relation,
    ),
  );
}

/**
 * Replaces a stored value by what `change` makes of the latest one. What isn't loaded is left alone, and a
 * value that comes back unchanged is not written.
 */
export function changeCell<T>($cell: Signal.State<T | null>, change: (value: T) => T): void {
  const stored = untrack(() => $cell.get());
  if (stored === null) return;
  const changed = change(stored);
  if (changed !== stored) $cell.set(changed);
}

/** The same for one key of a map. */
export function changeEntry<T>(
  $map: SignalMap<string, T>,
  key: string,
  change: (value: NonNullable<T>) => T,
): void {
  const stored = untrack(() => $map.get(key));
  if (!stored) return;
  const changed = change(stored);
  if (changed !== stored) $map.set(key, changed);
}

/** Whoever still lists the post leaves it out from now on. */
export function markDeleted({ dataStore }: Pick<MutationDeps, "dataStore">, postUri: string): void {
  const notice = createNotFoundPost(postUri);
  dataStore.recentPostChanges.add(postUri, () => notice);
  dataStore.setPosts([notice]);
}

/**
 * Changes every stored view of these accounts, and what answers say that don't know of it yet. `held` is what holds
 * against those answers, where that is less.
 */
export function changeAccounts(
  deps: Pick<MutationDeps, "dataStore">,
  dids: readonly string[],
  change: AccountChange,
  held = change,
): void {
  const { recentAccountChanges, $profiles, $detailedProfiles } = deps.dataStore;
  for (const did of dids) {
    recentAccountChanges.add(did, held);
    changeEntry($profiles, did, change);
    changeEntry($detailedProfiles, did, change);
  }
  updatePostsByAuthor(deps, dids, change);
}

/** What was done here counts in the account's own profile at once, and not only when that is loaded anew. */
export function countOwn(
  { dataStore: { $currentUser, $detailedProfiles } }: Pick<MutationDeps, "dataStore">,
  name: "followsCount" | "postsCount",
  by: number,
): void {
  const user = untrack(() => $currentUser.get());
  if (!user || user.isPartial) return;
  const own = untrack(() => $detailedProfiles.get(user.did)) ?? user;
  $detailedProfiles.set(user.did, { ...own, ...changeCount(own, name, by) });
}

/** Changes what every stored post says of these accounts, as its author or as somebody whom it quotes. */
export function updatePostsByAuthor(
  { dataStore }: Pick<MutationDeps, "dataStore">,
  dids: readonly string[],
  update: AccountChange,
): void {
  const changed = new Set(dids);
  const posts = untrack(() => [...dataStore.$posts.values()]);
  for (const post of posts) {
    if (!post || isEmptyPost(post)) continue;
    const updated = updateAuthors(post, (author) => (changed.has(author.did) ? update(author) : author));
    if (updated !== post) dataStore.$posts.set(post.uri, updated);
  }
}
