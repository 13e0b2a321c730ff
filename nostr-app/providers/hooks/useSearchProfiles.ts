/*
 * Searches for people in a lookup whose key holds both limit and text, so that a change of either
 * searches anew.
 */
import type { Profile } from "../../services/events/profile.ts";
import { dulmereService } from "../../services/singletons.ts";
import { useLookup } from "./useLookup.ts";

const NOBODY: Profile[] = [];

/** Each person once. */
async function searchPeople(query: string, limit: number): Promise<Profile[]> {
  const profiles = await dulmereService.searchUsers(query, limit);
  // A map keeps the last value set for a key, so going through the list backwards lets the first
  // profile of a person win.
  return [...new Map(profiles.toReversed().map((profile) => [profile.pubkey, profile])).values()].reverse();
}

/** People whose name or address fits what was typed. */
export function useSearchProfiles(search: string, limit: number) {
  // An empty search asks nothing.
  const { isFetching, error, value } = useLookup(
    search ? `${limit} ${search}` : undefined,
    () => searchPeople(search, limit),
    (profiles) => profiles.length > 0,
  );
  return { isFetching, error, profiles: value ?? NOBODY };
}
