import { userIdToPubkey } from "../../services/events/userIds.ts";
import { clientService } from "../../services/singletons.ts";
import { useNostr } from "../contexts/NostrContext.ts";
import { useLookup } from "./useLookup.ts";

const NO_ID_ERROR = new Error("No id provided");

/** Somebody's profile, by public key, npub or nprofile. The user's own follows each change at once. */
export function useFetchProfile(userId?: string) {
  const { profile: ownProfile } = useNostr();
  const { isFetching, error, value } = useLookup(
    userId || undefined,
    (id) => clientService.fetchProfile(id),
    // Without a date it is only the short form of the key.
    (profile) => profile?.created_at !== undefined,
    clientService.peekProfile,
  );
  const isOwn = Boolean(userId) && ownProfile?.pubkey === userIdToPubkey(userId ?? "");
  return {
    isFetching,
    error: userId ? error : NO_ID_ERROR,
    profile: (isOwn ? ownProfile : value) ?? null,
  };
}
