/*
 * Loads the account's own profile into $currentUser, other profiles in full by their DID, and what
 * is known of labelers. Only loadCurrentUser has a fallback: when the profile can't be had, it
 * builds one from the account's own record. The other loaders let errors through and store nothing
 * then.
 */
import { buildProfileFromRecord, INVALID_HANDLE } from "../../core/dataHelpers.ts";
import type { Profile } from "../../core/wire.ts";
import { ApiError, explainSuspension, isPassing } from "../../network/api.ts";
import type { LoaderDeps } from "./deps.ts";

/** Of an account that they have suspended, servers don't tell everything even to its owner. */
function requireRefusal(error: unknown): void {
  // Returns just for an ApiError that isn't passing; anything else is thrown again, so an outage
  // doesn't count as a refusal.
  if (!(error instanceof ApiError) || isPassing(error)) throw error;
}

/** The account itself and others in full. */
export function createProfileLoaders(deps: LoaderDeps) {
  const { api, dataStore, requireLabelers } = deps;

  async function loadCurrentUser(): Promise<void> {
    // When the session is refused, the DID is still known from api.session, and only the handle
    // needs a substitute.
    const session = await api.getSession().catch((error: unknown) => {
      requireRefusal(error);
      return { did: api.session.did, handle: INVALID_HANDLE };
    });
    let profile: Profile;
    try {
      profile = await api.getProfile(session.did);
    } catch (error) {
      // Any failure leads here, a passing one too. If the record then fails in passing as well,
      // that error goes to the caller and $currentUser stays as it was.
      console.warn("getProfile failed, falling back to the profile record", error);
      const suspension = explainSuspension(error);
      profile = { ...(await loadCurrentUserFromRecord(session)), ...(suspension && { suspension }) };
    }
    dataStore.$currentUser.set(profile);
  }

  /** What the account's own server knows of its profile, for the time when the app view doesn't answer. */
  async function loadCurrentUserFromRecord({
    did,
    handle,
  }: {
    did: string;
    handle: string;
  }): Promise<Profile> {
    // A refused record becomes null, and the profile is built from the DID and handle.
    const record = await api.getProfileRecord().catch((error: unknown) => {
      requireRefusal(error);
      return null;
    });
    return buildProfileFromRecord({ did, handle, record });
  }

  async function loadDetailedProfile(did: string): Promise<void> {
    const labelers = await requireLabelers();
    const profile = await api.getProfile(did, { labelers });
    dataStore.setDetailedProfile(did, profile);
  }

  async function loadDetailedProfiles(dids: string[]): Promise<void> {
    if (dids.length === 0) return;
    const labelers = await requireLabelers();
    // Each profile is stored under the DID that it carries, so the order of the answer doesn't
    // matter.
    for (const profile of await api.getProfiles(dids, { labelers })) {
      dataStore.setDetailedProfile(profile.did, profile);
    }
  }

  async function loadLabelerInfo(did: string): Promise<void> {
    dataStore.$labelerInfo.set(did, await api.getLabeler(did));
  }

  return {
    loadCurrentUser,
    loadCurrentUserFromRecord,
    loadDetailedProfile,
    loadDetailedProfiles,
    loadLabelerInfo,
  };
}
