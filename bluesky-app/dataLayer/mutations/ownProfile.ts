import { pinPostInFeed, unpinPostInFeed } from "../../core/dataHelpers.ts";
import { untrack } from "../../core/signals.ts";
import type { PostView, Profile, ProfileRecord } from "../../core/wire.ts";
import { ApiError } from "../../network/api.ts";
import type { AccountChange } from "../dataStore.ts";
import { writeForCertain } from "../writeForCertain.ts";
import { changeAccounts, changeCell, changeEntry, type MutationDeps } from "./deps.ts";
import { changedImageUrl, changeImage, definedMembers, type Image } from "./records.ts";

/** Writes of the account's profile record: each reads it first and is refused when another one came between. */
const PROFILE_RECORD_KEY = "profile-record";

export interface ProfileChanges {
  displayName?: string;
  description?: string;
  avatarBlob?: Blob | null;
  bannerBlob?: Blob | null;
  removeAvatar?: boolean;
  removeBanner?: boolean;
}

/** The account's own profile and the post that stands first on it. */
export function createOwnProfileMutations(deps: MutationDeps) {
  const { api, dataStore, patchStore, queue } = deps;
  const { $currentUser, $authorFeeds } = dataStore;

  const uploadImage = async (blob: Blob | null | undefined): Promise<Image | null> =>
    blob ? await api.uploadBlob(blob) : null;

  async function readProfileRecord(): Promise<{ value: Partial<ProfileRecord>; cid: string | null }> {
    try {
      const { value, cid } = await api.getProfileRecord();
      return { value: value ?? {}, cid: cid ?? null };
    } catch (error) {
      // The account has no profile record yet. Without a CID the server refuses to replace one after all.
      if (error instanceof ApiError && error.status === 400) return { value: {}, cid: null };
      throw error;
    }
  }

  /** Shows the change on the profile and in its feed until it is confirmed; the answer ends that. */
  function patchPinnedPost(user: Profile, post: PostView, isPinned: boolean): () => void {
    const feedKey = `${user.did}-posts`;
    const userPatchId = patchStore.addCurrentUserPatch(
      isPinned
        ? { type: "setPinnedPost", pinnedPost: { uri: post.uri, cid: post.cid } }
        : { type: "clearPinnedPost" },
    );
    const feedPatchId = patchStore.addAuthorFeedPatch(feedKey, {
      type: isPinned ? "pinPost" : "unpinPost",
      post,
    });
    return () => {
      patchStore.removeCurrentUserPatch(userPatchId);
      patchStore.removeAuthorFeedPatch(feedKey, feedPatchId);
    };
  }

  async function writePinnedPost(user: Profile, post: PostView, isPinned: boolean): Promise<void> {
    const { value, cid } = await readProfileRecord();
    const { pinnedPost: before, ...rest } = value;
    // The pin that is taken back may have been refused, and another post pinned elsewhere.
    const kept = before?.uri === post.uri ? undefined : before;
    const pinnedPost = isPinned ? { uri: post.uri, cid: post.cid } : kept;
    if (pinnedPost !== before) await api.putProfileRecord(pinnedPost ? { ...rest, pinnedPost } : rest, cid);
    const change: AccountChange = (view) => ({ ...view, pinnedPost });
    dataStore.recentAccountChanges.add(user.did, change);
    changeCell($currentUser, change);
    changeEntry($authorFeeds, `${user.did}-posts`, (collection) => ({
      ...collection,
      feed: (isPinned ? pinPostInFeed : unpinPostInFeed)(collection.feed, post),
    }));
  }

  function requireCurrentUser(): Profile {
    const user = untrack(() => $currentUser.get());
    if (!user) throw new Error("No current user");
    return user;
  }

  return {
    async updateProfile(profile: Profile, changes: ProfileChanges): Promise<void> {
      const { displayName, description } = changes;
      const [avatarImage, bannerImage] = await Promise.all([
        uploadImage(changes.avatarBlob),
        uploadImage(changes.bannerBlob),
      ]);
      const avatar = { image: avatarImage, remove: changes.removeAvatar };
      const banner = { image: bannerImage, remove: changes.removeBanner };
      const write = async () => {
        const { value, cid } = await readProfileRecord();
        const record: Partial<ProfileRecord> & { descriptionFacets?: unknown } = { ...value };
        if (displayName !== undefined) record.displayName = displayName;
        if (description !== undefined) {
          record.description = description;
          // They point into the old text.
          delete record.descriptionFacets;
        }
        changeImage(record, "avatar", avatar);
        changeImage(record, "banner", banner);
        await api.putProfileRecord(record, cid);
        return record;
      };
      const saved = await queue.run(PROFILE_RECORD_KEY, () => writeForCertain(write));
      const { did } = profile;
      const edited = definedMembers({
        displayName,
        description,
        avatar: changedImageUrl("avatar", did, avatar),
        banner: changedImageUrl("banner", did, banner),
      });
      // Another device may have changed what stays as it was here, and may change it again at any time.
      const texts = { displayName: saved.displayName ?? "", description: saved.description ?? "" };
      const merge: AccountChange = (view) => ({ ...view, ...texts, ...edited });
      changeAccounts(deps, [did], merge, (view) => ({ ...view, ...edited }));
      changeCell($currentUser, (user) => (user.did === did ? merge(user) : user));
    },

    async pinPost(post: PostView): Promise<void> {
      const user = requireCurrentUser();
      const removePatches = patchPinnedPost(user, post, true);
      const write = () => writePinnedPost(user, post, true);
      await queue.run(PROFILE_RECORD_KEY, () => writeForCertain(write)).finally(removePatches);
    },

    async unpinPost(post: PostView): Promise<void> {
      const user = requireCurrentUser();
      const isPinned = (profile: Profile | null) => profile?.pinnedPost?.uri === post.uri;
      const isShownPinned = isPinned(untrack(() => patchStore.applyCurrentUserPatches($currentUser.get())));
      const removePatches = isShownPinned ? patchPinnedPost(user, post, false) : () => {};
      await queue
        .run(PROFILE_RECORD_KEY, async () => {
          // A pin that was on its way when the user took it back may be there, also without an answer.
          if (isShownPinned || isPinned(untrack(() => $currentUser.get())))
            await writeForCertain(() => writePinnedPost(user, post, false));
        })
        .finally(removePatches);
    },
  };
}
