import { buildProfileFromRecord } from "../../dataHelpers.ts";
import type { Profile } from "../../wire.ts";
import type { Requests } from "../requests.ts";
import { isRecordNotFound } from "./postLoaders.ts";

export async function loadCurrentUser(requests: Requests): Promise<void> {
  const { api, dataStore } = requests;
  const session = await api.getSession();
  let profile: Profile;
  try {
    profile = await api.getProfile(session.did);
  } catch (error) {
    console.warn("getProfile failed, falling back to the profile record", error);
    profile = await requests.loadCurrentUserFromRecord(session);
  }
  dataStore.$currentUser.set(profile);
}

/** What the account's own server knows of its profile, for the time when the app view doesn't answer. */
export async function loadCurrentUserFromRecord(
  { api }: Requests,
  { did, handle }: { did: string; handle: string },
): Promise<Profile> {
  const record = await api.getProfileRecord().catch((error: unknown) => {
    if (isRecordNotFound(error)) return null;
    throw error;
  });
  return buildProfileFromRecord({ did, handle, record });
}

export async function loadDetailedProfile(requests: Requests, did: string): Promise<void> {
  const { api, dataStore } = requests;
  const labelers = await requests.requireLabelers();
  const profile = await api.getProfile(did, { labelers });
  dataStore.setDetailedProfile(did, profile);
}

export async function loadDetailedProfiles(requests: Requests, dids: string[]): Promise<void> {
  if (dids.length === 0) return;
  const { api, dataStore } = requests;
  const labelers = await requests.requireLabelers();
  for (const profile of await api.getProfiles(dids, { labelers })) {
    dataStore.setDetailedProfile(profile.did, profile);
  }
}

export async function loadLabelerInfo({ api, dataStore }: Requests, did: string): Promise<void> {
  dataStore.$labelerInfo.set(did, await api.getLabeler(did));
}
