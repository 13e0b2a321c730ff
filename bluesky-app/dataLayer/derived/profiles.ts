import { ComputedMap, Signal } from "../../signals.ts";
import type { LikeView, Profile } from "../../wire.ts";
import type { ActorSearchResults } from "../dataStore.ts";
import type { ProfilePatch } from "../patches.ts";
import { DerivedPosts } from "./posts.ts";

export type HydratedLike = Omit<LikeView, "actor"> & { actor: Profile };
export interface RecentSearchProfile {
  did: string;
  /** Null until it is loaded. */
  profile: Profile | null;
}

/** The signed-in account, other accounts, and lists of them. */
export class DerivedProfiles extends DerivedPosts {
  readonly $currentUser = new Signal.Computed(() =>
    this.patchStore.applyCurrentUserPatches(this.dataStore.$currentUser.get()),
  );
  readonly $hydratedProfiles = new ComputedMap((did: string) =>
    this.#label(this.patchStore.$patchedProfiles.get(did)),
  );
  readonly $hydratedDetailedProfiles = new ComputedMap((did: string) =>
    this.#label(this.patchStore.$patchedDetailedProfiles.get(did)),
  );

  readonly $isFollowPending = this.#pending("followProfile", "unfollowProfile");
  readonly $isBlockPending = this.#pending("blockProfile", "unblockProfile");
  readonly $isMutePending = this.#pending("muteProfile", "unmuteProfile");

  readonly $listMembers = new ComputedMap((listUri: string) => {
    const page = this.dataStore.$listMembers.get(listUri);
    return page && { members: this.#hydrateAll(page.items.map((item) => item.subject)), cursor: page.cursor };
  });
  readonly $postLikes = new ComputedMap((postUri: string) => {
    const page = this.dataStore.$postLikes.get(postUri);
    return (
      page && {
        ...page,
        likes: page.likes.map((like): HydratedLike => ({ ...like, actor: this.hydrateListed(like.actor) })),
      }
    );
  });
  readonly $postReposts = new ComputedMap((postUri: string) => {
    const page = this.dataStore.$postReposts.get(postUri);
    return page && { ...page, repostedBy: this.#hydrateAll(page.repostedBy) };
  });
  readonly $profileFollows = new ComputedMap((did: string) => {
    const page = this.dataStore.$profileFollows.get(did);
    return page && { ...page, follows: this.#hydrateAll(page.follows) };
  });
  readonly $profileFollowers = new ComputedMap((did: string) => {
    const page = this.dataStore.$profileFollowers.get(did);
    return page && { ...page, followers: this.#hydrateAll(page.followers) };
  });
  readonly $knownFollowers = new ComputedMap((did: string) => {
    const page = this.dataStore.$knownFollowers.get(did);
    return page && { ...page, followers: this.#hydrateAll(page.followers) };
  });
  readonly $mutedProfiles = new Signal.Computed(() => {
    const page = this.dataStore.$mutedProfiles.get();
    return page && { ...page, mutes: this.#hydrateAll(page.mutes) };
  });
  readonly $blockedProfiles = new Signal.Computed(() => {
    const page = this.dataStore.$blockedProfiles.get();
    return page && { ...page, blocks: this.#hydrateAll(page.blocks) };
  });

  readonly $profileSearchResults = this.#found(this.dataStore.$profileSearchResults);
  readonly $chatRecipientSearchResults = this.#found(this.dataStore.$chatRecipientSearchResults);
  readonly $searchTypeaheadResults = this.#found(this.dataStore.$searchTypeaheadResults);
  readonly $sidebarSearchTypeaheadResults = this.#found(this.dataStore.$sidebarSearchTypeaheadResults);

  readonly $recentSearchTerms = new Signal.Computed(() => this.$preferences.get()?.getRecentSearches() ?? []);
  readonly $recentSearchProfiles = new Signal.Computed(() => {
    const dids = this.$preferences.get()?.getRecentSearchProfiles();
    return dids
      ? dids.map((did): RecentSearchProfile => {
          const profile = this.$hydratedDetailedProfiles.get(did) ?? this.$hydratedProfiles.get(did);
          return { did, profile };
        })
      : null;
  });

  #label(profile: Profile | null): Profile | null {
    const preferences = this.$preferences.get();
    return profile && preferences ? this.hydrateProfileLabels(profile, preferences) : profile;
  }

  #pending(...types: ProfilePatch["type"][]): ComputedMap<string, boolean> {
    return new ComputedMap((did) => this.patchStore.hasPendingProfilePatch(did, types));
  }

  /** The account as it is known by now; else as the list brought it. */
  hydrateListed(listed: Profile): Profile {
    return this.$hydratedProfiles.get(listed.did) ?? listed;
  }
  #hydrateAll(listed: readonly Profile[]): Profile[] {
    return listed.map((profile) => this.hydrateListed(profile));
  }

  #found($results: Signal.State<ActorSearchResults | null>): Signal.Computed<Profile[] | null> {
    return new Signal.Computed(() => {
      const results = $results.get();
      return results && this.#hydrateAll(results.actors);
    });
  }
}
