/*
 * Shows a list of accounts related to one profile, such as its followers, with the differences
 * between the lists supplied as options. It requires sign-in, resolves the DID, and then gives the
 * shared list screen functions that read the data layer when called. Loading and drawing are
 * separate: requests fill the data layer, and the callbacks pick up what is there.
 */
import { getDisplayName } from "../../core/dataHelpers.ts";
import type { Profile } from "../../core/wire.ts";
import type { ScreenCall } from "../../viewContext.ts";
import { getDidFromParams } from "../shared/addresses.ts";
import { showListScreen } from "../shared/listScreen.ts";
import { profileListTemplate } from "../shared/profileList.ts";

export interface FollowerListOptions {
  id: string;
  pageTitle: (profile: Profile | null) => string;
  subtitle: (profile: Profile | null) => string | null;
  /**
   * Serves both as the request method's name and as the start of its status key, for example
   * "loadProfileFollows-did:plc:abc". The two must stay alike, or errors would not be found.
   */
  loader: "loadProfileFollowers" | "loadProfileFollows" | "loadKnownFollowers";
  errorText: string;
  emptyMessage: (profile: Profile | null) => string;
  getPage: (did: string) => { profiles: Profile[]; cursor: string | null } | null;
}

/** Accounts that have to do with one profile; for readers with an account only. */
export async function showFollowerList(call: ScreenCall, options: FollowerListOptions): Promise<void> {
  const { auth, dataLayer, identityResolver } = call.context;
  await auth.requireAuth();
  const did = await getDidFromParams(call.params, identityResolver);
  const { requests, derived } = dataLayer;
  // A function, so that each use sees the profile as it is then; it is null until loaded, and the
  // option texts must cope with that.
  const getProfile = (): Profile | null => derived.$hydratedDetailedProfiles.get(did);
  showListScreen(call, {
    id: options.id,
    pageTitle: () => options.pageTitle(getProfile()),
    header: () => {
      const profile = getProfile();
      return { title: profile ? getDisplayName(profile) : "", subtitle: options.subtitle(profile) };
    },
    statusKey: `${options.loader}-${did}`,
    errorText: options.errorText,
    otherStatusKeys: [`loadDetailedProfile-${did}`],
    list: (failure) => {
      const page = options.getPage(did);
      return profileListTemplate(call.context, {
        profiles: page?.profiles,
        hasMore: page?.cursor,
        // Continues from the cursor of the page last read, whereas the first load below passes
        // none.
        onLoadMore: () => requests[options.loader](did, { cursor: page?.cursor ?? "" }),
        emptyMessage: options.emptyMessage(getProfile()),
        failure,
      });
    },
    // Both requests start together, so the list does not wait for the profile in the header.
    load: () => [requests.loadDetailedProfile(did), requests[options.loader](did)],
  });
}
