/*
 * Gives the writes by which the user follows, mutes, blocks or subscribes to another account. Each
 * hands over a patch for the screen and a request, and once the request succeeds storeRelation
 * puts the confirmed value into the stored views of the account. Follows and blocks are records
 * with a uri, so they go through createRelation and deleteRelation, which look for records made
 * elsewhere; mutes and subscriptions have no uri here and use writeOptimistically directly.
 * Opposite writes for one account share a key, so a follow and an unfollow take turns.
 */
import { untrack } from "../../core/signals.ts";
import type { Profile } from "../../core/wire.ts";
import type { AccountView } from "../dataStore.ts";
import { type ActivitySubscription, changeCount, isFakeUri, type ProfilePatch } from "../patches.ts";
import {
  changeCell,
  changeEntry,
  countOwn,
  type MutationDeps,
  updatePostsByAuthor,
  writeOptimistically,
} from "./deps.ts";
import { HeldByListError } from "./heldByList.ts";
import { createRelation, deleteRelation } from "./relations.ts";

type Viewer = NonNullable<Profile["viewer"]>;

/** Whether a moderation list blocks the account, not a record of its own. */
const isOfList = (blockingUri: string): boolean => /\/app\.bsky\.graph\.list(block)?\//.test(blockingUri);

/** The server's view again: without what hydration and pending patches added for the screen. */
export function withoutClientMarks(profile: Profile): Profile {
  const { blurLabel: _blur, badgeLabels: _badges, viewer, ...rest } = profile;
  if (!viewer) return rest;
  // A viewer with a fake following uri and muted true keeps muted alone, so a pending press is not
  // stored as if the server had confirmed it.
  const confirmed = Object.entries(viewer).filter(([, value]) => !isFakeUri(value));
  return { ...rest, viewer: Object.fromEntries(confirmed) };
}

/** The view with these members of its viewer; the same object when it shows them already. */
function withViewer<View extends AccountView>(view: View, viewer: Viewer): View {
  const before: Viewer = view.viewer ?? {};
  // A missing member equals undefined, so clearing a follow that isn't there changes nothing.
  // Objects are compared by identity: a new activitySubscription with equal contents still gives a
  // new view.
  if (Object.entries(viewer).every(([name, value]) => Reflect.get(before, name) === value)) return view;
  const after = { ...before, ...viewer };
  // The follower count moves when following appears or disappears, not when one uri replaces
  // another. From no follow to a uri the change is 1, back again it is -1, and a mute or block
  // leaves the count alone.
  const isCounted = Boolean(before.following) === Boolean(after.following);
  const counts = isCounted ? {} : changeCount(view, "followersCount", after.following ? 1 : -1);
  return { ...view, ...counts, viewer: after };
}

/** How the user relates to other accounts. */
export function createProfileMutations(deps: MutationDeps) {
  const { api, dataStore, patchStore } = deps;
  const { $profiles, $detailedProfiles, $profileFollows, $mutedProfiles, $blockedProfiles } = dataStore;

  // Nothing is patched until the returned function is called; that call adds the patch and gives
  // back the function that removes this one by its id.
  const patchProfile = (did: string, body: ProfilePatch) => () => {
    const id = patchStore.addProfilePatch(did, body);
    return () => patchStore.removeProfilePatch(did, id);
  };

  /** Writes a confirmed relation to every view of the account, its posts' authors included. */
  function storeRelation(profile: Profile, viewer: Viewer): void {
    // Applying this twice to one view counts once, because withViewer finds the members in place
    // the second time.
    const update = <View extends AccountView>(view: View): View => withViewer(view, viewer);
    const { did } = profile;
    // The lists that mute or block the account may have changed since: only the answer knows.
    dataStore.recentAccountChanges.add(did, (view) =>
      view.viewer?.mutedByList || view.viewer?.blockingByList ? view : update(view),
    );
    // The stored profile wins over the pressed one, which may be older. Where none is stored, the
    // pressed one is used without its marks, so that no fake uri or label gets into the store.
    const latest = untrack(() => $profiles.get(did)) ?? withoutClientMarks(profile);
    $profiles.set(did, update(latest));
    changeEntry($detailedProfiles, did, update);
    updatePostsByAuthor(deps, [did], update);
  }

  // A profile in $profiles decides even when it has no viewer; the detailed one is asked where
  // $profiles has no entry.
  const latestViewer = (did: string) => ($profiles.get(did) ?? $detailedProfiles.get(did))?.viewer;

  const followOf = (profile: Profile) => ({
    key: `follow-${profile.did}`,
    // Read at the press and again when the write gets its turn. If no other write was pending and
    // the uri is still the same, it doesn't count as proof of a follow, and createRelation goes on
    // to look further.
    readStored: () => latestViewer(profile.did)?.following,
    canViewBeNewer: true,
    findNewest: async () => (await api.getProfile(profile.did)).viewer?.following,
    looksFirst: true,
    create: () => api.createFollowRecord(profile),
  });
  const blockOf = (profile: Profile) => ({
    key: `block-${profile.did}`,
    readStored: () => latestViewer(profile.did)?.blocking,
    canViewBeNewer: true,
    findNewest: async () => {
      const uri = (await api.getProfile(profile.did)).viewer?.blocking;
      // A block through a list isn't the account's own record. Given as null, it neither passes
      // for an existing block when one is to be made nor gets deleted in place of one.
      return uri && !isOfList(uri) ? uri : null;
    },
    looksFirst: true,
    create: () => api.blockActor(profile),
  });

  return {
    followProfile: (profile: Profile): Promise<void> =>
      createRelation(deps, followOf(profile), {
        patch: patchProfile(profile.did, { type: "followProfile" }),
        // Runs for a record just made or found elsewhere, but not when createRelation stops at one
        // already known, so that press doesn't raise followsCount again.
        store: ({ uri }) => {
          storeRelation(profile, { following: uri });
          countOwn(deps, "followsCount", 1);
          const ownDid = untrack(() => dataStore.$currentUser.get())?.did ?? "";
          changeEntry($profileFollows, ownDid, (list) =>
            list.follows.some(({ did }) => did === profile.did)
              ? list
              : { ...list, follows: [withoutClientMarks(profile), ...list.follows] },
          );
        },
      }),

    unfollowProfile: (profile: Profile): Promise<void> =>
      deleteRelation(deps, followOf(profile), {
        patch: patchProfile(profile.did, { type: "unfollowProfile" }),
        shownUri: profile.viewer?.following,
        // The uri is put in anew because it can differ from the pressed view's: deleteNewest may
        // call this a second time with the record that replaced the first.
        remove: (following) =>
          api.deleteFollowRecord({ ...profile, viewer: { ...profile.viewer, following } }),
        store: () => {
          storeRelation(profile, { following: undefined });
          countOwn(deps, "followsCount", -1);
        },
      }),

    muteProfile: (profile: Profile): Promise<void> =>
      writeOptimistically(deps, {
        key: `mute-${profile.did}`,
        patch: patchProfile(profile.did, { type: "muteProfile" }),
        write: async () => {
          // Has to succeed before the store is touched; a failure leaves the profile and the list
          // of mutes as they were.
          await api.muteActor(profile.did);
          storeRelation(profile, { muted: true });
          changeCell($mutedProfiles, (list) =>
            list.mutes.some(({ did }) => did === profile.did)
              ? list
              : { ...list, mutes: [withoutClientMarks(profile), ...list.mutes] },
          );
        },
      }),

    unmuteProfile: (profile: Profile): Promise<void> =>
      writeOptimistically(deps, {
        key: `mute-${profile.did}`,
        patch: patchProfile(profile.did, { type: "unmuteProfile" }),
        write: async () => {
          await api.unmuteActor(profile.did);
          // Comes before the check for a list, since the account's own mute has gone either way.
          // With a list still muting the account, the entry disappears here, and the error then
          // keeps muted: false from being stored.
          changeCell($mutedProfiles, (list) => ({
            ...list,
            mutes: list.mutes.filter(({ did }) => did !== profile.did),
          }));
          const list = (latestViewer(profile.did) ?? profile.viewer)?.mutedByList;
          // The server has lifted the account's own mute alone, and its posts stay away.
          if (list) throw new HeldByListError(list);
          storeRelation(profile, { muted: false });
        },
      }),

    blockProfile: (profile: Profile): Promise<void> =>
      createRelation(deps, blockOf(profile), {
        patch: patchProfile(profile.did, { type: "blockProfile" }),
        store: ({ uri }) => {
          storeRelation(profile, { blocking: uri });
          changeCell($blockedProfiles, (list) =>
            list.blocks.some(({ did }) => did === profile.did)
              ? list
              : { ...list, blocks: [withoutClientMarks(profile), ...list.blocks] },
          );
        },
      }),

    unblockProfile: (profile: Profile): Promise<void> =>
      deleteRelation(deps, blockOf(profile), {
        patch: patchProfile(profile.did, { type: "unblockProfile" }),
        shownUri: profile.viewer?.blocking,
        // The list check comes before the request, so a block held by a list ends in an error
        // without anything being sent. A uri from findNewest has passed the same check in blockOf.
        remove: async (blocking) => {
          if (isOfList(blocking)) {
            // The server would answer "done" to the deletion of a block that doesn't exist.
            throw new HeldByListError((latestViewer(profile.did) ?? profile.viewer)?.blockingByList);
          }
          return api.unblockActor({ ...profile, viewer: { ...profile.viewer, blocking } });
        },
        store: () => {
          // Clearing blocking leaves following as it is, so the follower count doesn't move.
          storeRelation(profile, { blocking: undefined });
          changeCell($blockedProfiles, (list) => ({
            ...list,
            blocks: list.blocks.filter(({ did }) => did !== profile.did),
          }));
        },
      }),

    updatePostNotificationSubscription: (
      profile: Profile,
      activitySubscription: ActivitySubscription,
    ): Promise<void> =>
      writeOptimistically(deps, {
        key: `subscription-${profile.did}`,
        patch: patchProfile(profile.did, {
          type: "updatePostNotificationSubscription",
          activitySubscription,
        }),
        write: async () => {
          // Stored after the answer, as the very object that was sent.
          await api.putActivitySubscription(profile.did, activitySubscription);
          storeRelation(profile, { activitySubscription });
        },
      }),

    _updatePostsByAuthor: updatePostsByAuthor.bind(null, deps),
  };
}
