/*
 * Looks up the contacts event of a public key and reads the followed keys from its tags; without
 * an event the list is empty.
 */
import { Contacts } from "nostr-tools/kinds";
import { useMemo } from "react";
import { getPubkeysFromPTags } from "../../services/events/tags.ts";
import { clientService } from "../../services/singletons.ts";
import { useLookup } from "./useLookup.ts";

/** Whom somebody follows. */
export function useFetchFollowings(pubkey?: string | null) {
  const { isFetching, isSilent, value } = useLookup(pubkey || undefined, (key) =>
    clientService.findReplaceableEvent(key, Contacts),
  );
  const followListEvent = value ?? null;
  // The array stays the same object for as long as the event does.
  const followings = useMemo(() => getPubkeysFromPTags(followListEvent?.tags ?? []), [followListEvent]);
  // Until there is somebody to ask about, the answer is open.
  return { followings, followListEvent, isFetching: isFetching || !pubkey, isSilent };
}
