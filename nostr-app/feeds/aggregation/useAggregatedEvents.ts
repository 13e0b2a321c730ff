/*
 * Builds a filter for events from the reader's account, mutes, deletions and trust settings, and
 * applies it to a list. The cheap checks run first and at once; the trust scores, which may have
 * to be awaited, are asked only for what is left. So the filter returns either an array or a
 * promise of one, and `useFiltered` hands both kinds to `useWorkedOut`.
 */
import type { NostrEvent } from "nostr-tools/core";
import { useCallback, useMemo } from "react";
import { useContentPolicy } from "../../providers/contexts/ContentPolicyContext.ts";
import { useDeletedEvent } from "../../providers/contexts/DeletedEventContext.ts";
import { useMuteList } from "../../providers/contexts/MuteListContext.ts";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useUserTrust } from "../../providers/contexts/UserTrustContext.ts";
import { getEventTimestamp } from "../../services/events/eventOrder.ts";
import { isMentioningMutedUsers } from "../../services/events/tags.ts";
import { useWorkedOut } from "../list/useWorkedOut.ts";

interface AggregationFilter {
  /** Seconds. */
  since: number;
  filterMutedNotes: boolean;
  trustScoreThreshold: number;
}

/**
 * One array for all renders, so that the starting value keeps its identity.
 */
const NO_EVENTS: NostrEvent[] = [];

/** Gives what of some events counts for the people who have posted: nothing of the user's own, and nothing unwanted. */
export function useAggregatedEvents(filter: AggregationFilter) {
  const { since, filterMutedNotes, trustScoreThreshold } = filter;
  const { pubkey } = useNostr();
  const { mutePubkeySet } = useMuteList();
  const { hideContentMentioningMutedUsers } = useContentPolicy();
  const { isEventDeleted } = useDeletedEvent();
  const { meetsMinTrustScore } = useUserTrust();

  // The filter stays the same function until one of its inputs changes; `useFiltered` relies on
  // that to keep its work from being renewed at each render.
  return useMemo(() => {
    const isMuted = (event: NostrEvent) =>
      mutePubkeySet.has(event.pubkey) ||
      (hideContentMentioningMutedUsers && isMentioningMutedUsers(event, mutePubkeySet));
    const isWanted = (event: NostrEvent) =>
      event.pubkey !== pubkey &&
      getEventTimestamp(event) >= since &&
      !isEventDeleted(event) &&
      !(filterMutedNotes && isMuted(event));

    return (events: NostrEvent[]): NostrEvent[] | Promise<NostrEvent[]> => {
      const wanted = events.filter(isWanted);
      // A threshold of 0 lets everybody through, so nobody's score is asked and the answer is
      // there without a promise.
      if (trustScoreThreshold === 0 || wanted.length === 0) return wanted;
      const answers = wanted.map((event) => meetsMinTrustScore(event.pubkey, trustScoreThreshold));
      // Answers stand at the index of their event, so the order of `wanted` is kept.
      return Promise.all(answers).then((isTrusted) => wanted.filter((_, index) => isTrusted[index]));
    };
  }, [
    pubkey,
    since,
    filterMutedNotes,
    trustScoreThreshold,
    mutePubkeySet,
    hideContentMentioningMutedUsers,
    isEventDeleted,
    meetsMinTrustScore,
  ]);
}

export function useFiltered(
  filterEvents: (events: NostrEvent[]) => NostrEvent[] | Promise<NostrEvent[]>,
  events: NostrEvent[],
) {
  const work = useCallback(() => filterEvents(events), [filterEvents, events]);
  return useWorkedOut(work, NO_EVENTS);
}
