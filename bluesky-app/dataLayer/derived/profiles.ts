import { ComputedMap, Signal } from "../../core/signals.ts";
import type { LikeView, Profile } from "../../core/wire.ts";
import type { ActorSearchResults } from "../dataStore.ts";
import type { ProfilePatch } from "../patches.ts";
import type { PostViews, ViewInputs } from "./viewInputs.ts";

export type HydratedLike = Omit<LikeView, "actor"> & { actor: Profile };
export interface RecentSearchProfile {
  did: string;
  /** Null until it is loaded. */
  profile: Profile | null;
}

/** The signed-in account, other accounts, and lists of them. */
export function createProfileViews(views: ViewInputs & PostViews) {
  const { $preferences, dataStore, hydrateProfileLabels, patchStore, userDid } = views;

  const $currentUser = new Signal.Computed(() =>
    patchStore.applyCurrentUserPatches(dataStore.$currentUser.get()),
  );
  /** Says what is one's own, also until the profile is there. */
  const $currentUserDid = new Signal.Computed(() => userDid ?? $currentUser.get()?.did ?? null);
  const $hydratedProfiles = new ComputedMap((did: string) => label(patchStore.$patchedProfiles.get(did)));
  const $hydratedDetailedProfiles = new ComputedMap((did: string) =>
    label(patchStore.$patchedDetailedProfiles.get(did)),
  );

  const $isFollowPending = pending("followProfile", "unfollowProfile");
  const $isBlockPending = pending("blockProfile", "unblockProfile");
  const $isMutePending = pending("muteProfile", "unmuteProfile");

  const $listMembers = new ComputedMap((listUri: string) => {
    const page = dataStore.$listMembers.get(listUri);
    return page && { members: hydrateAll(page.items.map((item) => item.subject)), cursor: page.cursor };
  });
  const $postLikes = new ComputedMap((postUri: string) => {
    const page = dataStore.$postLikes.get(postUri);
    return (
      page && {
        ...page,
        likes: page.likes.map((like): HydratedLike => ({ ...like, actor: hydrateListed(like.actor) })),
      }
    );
  });
  const $postReposts = new ComputedMap((postUri: string) => {
    const page = dataStore.$postReposts.get(postUri);
    return page && { ...page, repostedBy: hydrateAll(page.repostedBy) };
  });
  const $profileFollows = new ComputedMap((did: string) => {
    const page = dataStore.$profileFollows.get(did);
    return page && { ...page, follows: hydrateAll(page.follows) };
  });
  const $profileFollowers = new ComputedMap((did: string) => {
    const page = dataStore.$profileFollowers.get(did);
    return page && { ...page, followers: hydrateAll(page.followers) };
  });
  const $knownFollowers = new ComputedMap((did: string) => {
    const page = dataStore.$knownFollowers.get(did);
    return page && { ...page, followers: hydrateAll(page.followers) };
  });
  const $mutedProfiles = new Signal.Computed(() => {
    const page = dataStore.$mutedProfiles.get();
    return page && { ...page, mutes: hydrateAll(page.mutes) };
  });
  const $blockedProfiles = new Signal.Computed(() => {
    const page = dataStore.$blockedProfiles.get();
    return page && { ...page, blocks: hydrateAll(page.blocks) };
  });

  const $profileSearchResults = found(dataStore.$profileSearchResults);
  const $chatRecipientSearchResults = found(dataStore.$chatRecipientSearchResults);
  const $searchTypeaheadResults = found(dataStore.$searchTypeaheadResults);
  const $sidebarSearchTypeaheadResults = found(dataStore.$sidebarSearchTypeaheadResults);

  const $recentSearchTerms = new Signal.Computed(() => $preferences.get()?.getRecentSearches() ?? []);
  const $recentSearchProfiles = new Signal.Computed(() => {
    const dids = $preferences.get()?.getRecentSearchProfiles();
    return dids
      ? dids.map((did): RecentSearchProfile => {
          const profile = $hydratedDetailedProfiles.get(did) ?? $hydratedProfiles.get(did);
          return { did, profile };
        })
      : null;
  });

  function label(profile: Profile | null): Profile | null {
    const preferences = $preferences.get();
    return profile && preferences ? hydrateProfileLabels(profile, preferences) : profile;
  }

  function pending(...types: ProfilePatch["type"][]): ComputedMap<string, boolean> {
    return new ComputedMap((did) => patchStore.hasPendingProfilePatch(did, types));
  }

  /** The account as it is known by now; else as the list brought it. Some answers leave out what people say of themselves. */
  function hydrateListed(listed: Profile): Profile {
    const known = $hydratedProfiles.get(listed.did);
    if (!known) return listed;
    const { description } = listed;
    return description && known.description === undefined ? { ...known, description } : known;
  }
  function hydrateAll(listed: readonly Profile[]): Profile[] {
    return listed.map((profile) => hydrateListed(profile));
  }

  function found($results: { get(): ActorSearchResults | null }): Signal.Computed<Profile[] | null> {
    return new Signal.Computed(() => {
      const results = $results.get();
      return results && hydrateAll(results.actors);
    });
  }

  return {
    $currentUser,
    $currentUserDid,
    $hydratedProfiles,
    $hydratedDetailedProfiles,
    $isFollowPending,
    $isBlockPending,
    $isMutePending,
    $listMembers,
    $postLikes,
    $postReposts,
    $profileFollows,
    $profileFollowers,
    $knownFollowers,
    $mutedProfiles,
    $blockedProfiles,
    $profileSearchResults,
    $chatRecipientSearchResults,
    $searchTypeaheadResults,
    $sidebarSearchTypeaheadResults,
    $recentSearchTerms,
    $recentSearchProfiles,
    hydrateListed,
  };
}
