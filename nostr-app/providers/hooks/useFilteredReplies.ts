/*
 * Turns the threads known below a note into the replies to show. The thread map gives the keys,
 * `useFetchEvents` loads their events, and `filterReplies` picks from them in a second lookup, as
 * it answers later. What it gives is sorted by date, and stays on view while newer events or
 * settings are being filtered.
 */
import type { NostrEvent } from "nostr-tools/core";
import { useMemo } from "react";
import { TrustScoreFilterId } from "../../services/constants/policies.ts";
import { useContentPolicy } from "../contexts/ContentPolicyContext.ts";
import { useMuteList } from "../contexts/MuteListContext.ts";
import { useNostr } from "../contexts/NostrContext.ts";
import { useUserTrust } from "../contexts/UserTrustContext.ts";
import { filterReplies } from "./filterReplies.ts";
import { flattenThreadMap, useAllDescendantThreads } from "./threadHooks.ts";
import { useFetchEvents } from "./useFetchEvents.ts";
import { useLookup } from "./useLookup.ts";

const NO_REPLIES: NostrEvent[] = [];

function useReplies(stuffKey: string, isWholeThread: boolean) {
  const { pubkey: ownPubkey } = useNostr();
  const { mutePubkeySet } = useMuteList();
  const { hideContentMentioningMutedUsers } = useContentPolicy();
  const { getMinTrustScore, meetsMinTrustScore } = useUserTrust();
  const threads = useAllDescendantThreads(stuffKey);
  const allKeys = useMemo(() => flattenThreadMap(threads), [threads]);
  // Direct replies need the whole thread loaded too, because the filter is given all threads and
  // their events.
  const { isFetching, eventsById } = useFetchEvents(allKeys);

  // This object is the key of the lookup below. Without the memo each drawing would make a new key
  // and start the filter again.
  const thread = useMemo(() => {
    const minScore = getMinTrustScore(TrustScoreFilterId.INTERACTIONS);
    const isTrusted = (pubkey: string) => meetsMinTrustScore(pubkey, minScore);
    const filter = { ownPubkey, mutePubkeySet, hideContentMentioningMutedUsers, isTrusted };
    const keys = (isWholeThread ? allKeys : threads.get(stuffKey)) ?? [];
    return { stuffKey, filter: () => filterReplies(keys, threads, eventsById, filter) };
  }, [
    stuffKey,
    isWholeThread,
    threads,
    allKeys,
    eventsById,
    ownPubkey,
    mutePubkeySet,
    hideContentMentioningMutedUsers,
    getMinTrustScore,
    meetsMinTrustScore,
  ]);
  const { isFetching: isFiltering, latest } = useLookup(thread, ({ filter }) => filter());

  // A result with older settings still counts, but one for another note doesn't.
  const filtered = latest?.key.stuffKey === stuffKey ? latest.value : undefined;
  // For dates 10 and 20, newest first gives -1 * (10 - 20) = 10, so 20 comes ahead.
  const replies = useMemo(() => {
    const direction = isWholeThread ? 1 : -1;
    return filtered?.toSorted((a, b) => direction * (a.created_at - b.created_at)) ?? NO_REPLIES;
  }, [filtered, isWholeThread]);
  // `hasReplied` sees only replies that have passed the filter.
  return {
    replies,
    hasReplied: replies.some(({ pubkey }) => pubkey === ownPubkey),
    // Checking whom to trust takes a while: until then nobody knows that there are no replies.
    isLoading: isFetching || (isFiltering && replies.length === 0),
    /** Whether more has come than what is shown. */
    isUpdating: isFetching || isFiltering,
  };
}

/** The direct replies that the reader should see, newest first. */
export const useFilteredReplies = (stuffKey: string) => useReplies(stuffKey, false);

/** The same of the whole thread below, oldest first. */
export const useFilteredAllReplies = (stuffKey: string) => useReplies(stuffKey, true);
