import { untrack } from "../../signals.ts";
import type { Profile } from "../../wire.ts";
import type { AccountView } from "../dataStore.ts";
import { type ActivitySubscription, changeCount, isFakeUri, type ProfilePatch } from "../patches.ts";
import {
  changeCell,
  changeEntry,
  getRecordUri,
  type MutationDeps,
  updatePostsByAuthor,
  writeOptimistically,
} from "./deps.ts";

type Viewer = NonNullable<Profile["viewer"]>;

/** The server's view again: without what hydration and pending patches added for the screen. */
export function withoutClientMarks(profile: Profile): Profile {
  const { blurLabel: _blur, badgeLabels: _badges, viewer, ...rest } = profile;
  if (!viewer) return rest;
  const confirmed = Object.entries(viewer).filter(([, value]) => !isFakeUri(value));
  return { ...rest, viewer: Object.fromEntries(confirmed) };
}

interface RelationChange {
  /** The viewer's members as the server now has them. */
  viewer: Viewer;
  /** Views for which this is false show the change already; without it all are written. */
  isMissingIn?: (viewer: Viewer | undefined) => boolean;
  followersCountBy?: 1 | -1;
}

/** How the user relates to other accounts. */
export function createProfileMutations(deps: MutationDeps) {
  const { api, dataStore, patchStore } = deps;
  const { $profiles, $detailedProfiles, $mutedProfiles, $blockedProfiles } = dataStore;

  const patchProfile = (did: string, body: ProfilePatch) => () => {
    const id = patchStore.addProfilePatch(did, body);
    return () => patchStore.removeProfilePatch(did, id);
  };

  /** Writes a confirmed relation to every view of the account, its posts' authors included. */
  function storeRelation(profile: Profile, change: RelationChange): void {
    const { viewer, isMissingIn = () => true, followersCountBy } = change;
    const update = <View extends AccountView>(view: View): View => {
      if (!isMissingIn(view.viewer)) return view;
      const counts = followersCountBy ? changeCount(view, "followersCount", followersCountBy) : {};
      return { ...view, ...counts, viewer: { ...view.viewer, ...viewer } };
    };
    const { did } = profile;
    // The lists that mute or block the account may have changed since: only the answer knows.
    dataStore.recentAccountChanges.add(did, (view) =>
      view.viewer?.mutedByList || view.viewer?.blockingByList ? view : update(view),
    );
    const latest = untrack(() => $profiles.get(did)) ?? withoutClientMarks(profile);
    $profiles.set(did, update(latest));
    changeEntry($detailedProfiles, did, update);
    updatePostsByAuthor(deps, did, (post) => {
      const author = update(post.author);
      return author === post.author ? post : { ...post, author };
    });
  }

  const latestViewer = (did: string) => ($profiles.get(did) ?? $detailedProfiles.get(did))?.viewer;

  /**
   * Tells later whether a quick tap before this one has made the record. What was stored before both can be older
   * than the view that was tapped.
   */
  function watchRelation({ did }: Profile, relation: "following" | "blocking"): () => boolean {
    const before = untrack(() => latestViewer(did)?.[relation]);
    return () => {
      const uri = latestViewer(did)?.[relation];
      return Boolean(uri) && uri !== before;
    };
  }

  return {
    followProfile(profile: Profile): Promise<void> {
      const isNew = watchRelation(profile, "following");
      return writeOptimistically(deps, {
        key: `follow-${profile.did}`,
        patch: patchProfile(profile.did, { type: "followProfile" }),
        write: async () => {
          if (isNew()) return;
          const { uri } = await api.createFollowRecord(profile);
          storeRelation(profile, {
            viewer: { following: uri },
            isMissingIn: (viewer) => !viewer?.following,
            followersCountBy: 1,
          });
        },
      });
    },

    unfollowProfile: (profile: Profile): Promise<void> =>
      writeOptimistically(deps, {
        key: `follow-${profile.did}`,
        patch: patchProfile(profile.did, { type: "unfollowProfile" }),
        write: async () => {
          const following = getRecordUri(
            profile.viewer?.following,
            () => latestViewer(profile.did)?.following,
          );
          if (!following) return;
          await api.deleteFollowRecord({ ...profile, viewer: { ...profile.viewer, following } });
          storeRelation(profile, {
            viewer: { following: undefined },
            isMissingIn: (viewer) => Boolean(viewer?.following),
            followersCountBy: -1,
          });
        },
      }),

    muteProfile: (profile: Profile): Promise<void> =>
      writeOptimistically(deps, {
        key: `mute-${profile.did}`,
        patch: patchProfile(profile.did, { type: "muteProfile" }),
        write: async () => {
          await api.muteActor(profile.did);
          storeRelation(profile, { viewer: { muted: true } });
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
          changeCell($mutedProfiles, (list) => ({
            ...list,
            mutes: list.mutes.filter(({ did }) => did !== profile.did),
          }));
          if ((latestViewer(profile.did) ?? profile.viewer)?.mutedByList) {
            // The server has lifted the account's own mute alone, and its posts stay away.
            throw new Error("The account is muted through a moderation list");
          }
          storeRelation(profile, { viewer: { muted: false } });
        },
      }),

    blockProfile(profile: Profile): Promise<void> {
      const isNew = watchRelation(profile, "blocking");
      return writeOptimistically(deps, {
        key: `block-${profile.did}`,
        patch: patchProfile(profile.did, { type: "blockProfile" }),
        write: async () => {
          if (isNew()) return;
          const { uri } = await api.blockActor(profile);
          storeRelation(profile, { viewer: { blocking: uri } });
          changeCell($blockedProfiles, (list) =>
            list.blocks.some(({ did }) => did === profile.did)
              ? list
              : { ...list, blocks: [withoutClientMarks(profile), ...list.blocks] },
          );
        },
      });
    },

    unblockProfile: (profile: Profile): Promise<void> =>
      writeOptimistically(deps, {
        key: `block-${profile.did}`,
        patch: patchProfile(profile.did, { type: "unblockProfile" }),
        write: async () => {
          const blocking = getRecordUri(profile.viewer?.blocking, () => latestViewer(profile.did)?.blocking);
          if (!blocking) return;
          if (/\/app\.bsky\.graph\.list(block)?\//.test(blocking)) {
            // The server would answer "done" to the deletion of a block that doesn't exist.
            throw new Error("The account is blocked through a moderation list");
          }
          await api.unblockActor({ ...profile, viewer: { ...profile.viewer, blocking } });
          storeRelation(profile, { viewer: { blocking: undefined } });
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
          await api.putActivitySubscription(profile.did, activitySubscription);
          storeRelation(profile, { viewer: { activitySubscription } });
        },
      }),

    _updatePostsByAuthor: updatePostsByAuthor.bind(null, deps),
  };
}
