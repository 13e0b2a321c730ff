import type { NostrEvent } from "nostr-tools/core";
import { decode } from "nostr-tools/nip19";
import { useMemo } from "react";
import { useContentPolicy } from "../../providers/contexts/ContentPolicyContext.ts";
import { useDeletedEvent } from "../../providers/contexts/DeletedEventContext.ts";
import { useMuteList } from "../../providers/contexts/MuteListContext.ts";
import { useNostr } from "../../providers/contexts/NostrContext.ts";
import { useUserTrust } from "../../providers/contexts/UserTrustContext.ts";
import { SPAM_PERCENTILE_THRESHOLD } from "../../services/constants/limits.ts";
import { getEventAuthor } from "../../services/events/eventAuthor.ts";
import { holdsMutedWord } from "../../services/events/holdsMutedWord.ts";
import { isRepostEvent } from "../../services/events/references.ts";
import { isMentioningMutedUsers } from "../../services/events/tags.ts";
import type { NoteRules } from "./noteItems.ts";

/** What a list leaves out. */
export interface NoteFilter {
  /** Codes of notes that stand above the list; the list doesn't repeat them. */
  pinnedEventIds?: string[] | undefined;
  filterMutedNotes?: boolean;
  hideReplies?: boolean;
  /** Leaves out whom hardly anybody trusts, whatever the minimum score is. */
  hideSpam?: boolean;
  /** The lowest trust score of authors; 0 lets everybody in. */
  trustScoreThreshold?: number | undefined;
  areAlgoRelays?: boolean;
  /** Gives false for what is to be left out. */
  filterFn?: ((event: NostrEvent) => boolean) | undefined;
}

function readEventIds(codes: string[]): Set<string> {
  const ids = codes.map((code) => {
    try {
      const { type, data } = decode(code);
      return type === "nevent" ? data.id : undefined;
    } catch {
      return undefined;
    }
  });
  return new Set(ids.filter((id) => id !== undefined));
}

/** The rules of one list, with what the user has muted and deleted. The same object until one of them changes. */
export function useNoteRules({
  pinnedEventIds = [],
  filterMutedNotes = true,
  hideReplies = false,
  hideSpam = false,
  trustScoreThreshold = 0,
  areAlgoRelays = false,
  filterFn,
}: NoteFilter): NoteRules {
  const { pubkey } = useNostr();
  const { mutePubkeySet } = useMuteList();
  const { hideContentMentioningMutedUsers, mutedWords } = useContentPolicy();
  const { isEventDeleted } = useDeletedEvent();
  const { meetsMinTrustScore } = useUserTrust();
  const pinnedKey = pinnedEventIds.join(" ");

  const isHidden = useMemo(() => {
    const pinnedIds = readEventIds(pinnedKey.split(" "));
    return (event: NostrEvent): boolean => {
      if (pinnedIds.has(event.id) || isEventDeleted(event)) return true;
      if (filterFn && !filterFn(event)) return true;
      // Whoever doesn't find a note of their own writes it again.
      if (event.pubkey === pubkey) return false;
      if (filterMutedNotes && mutePubkeySet.has(getEventAuthor(event))) return true;
      const hidesMentions = filterMutedNotes && hideContentMentioningMutedUsers;
      if (hidesMentions && isMentioningMutedUsers(event, mutePubkeySet)) return true;
      // The card of a repost reads the note itself: what it carries is no text.
      return !isRepostEvent(event) && holdsMutedWord(event, mutedWords);
    };
  }, [
    pinnedKey,
    pubkey,
    isEventDeleted,
    filterMutedNotes,
    mutePubkeySet,
    hideContentMentioningMutedUsers,
    filterFn,
    mutedWords,
  ]);

  return useMemo(() => {
    const minScore = hideSpam ? SPAM_PERCENTILE_THRESHOLD : trustScoreThreshold;
    const isDistrusted = async (pubkey: string) => !(await meetsMinTrustScore(pubkey, minScore));
    return { isHidden, hideReplies, areAlgoRelays, isDistrusted: minScore > 0 ? isDistrusted : undefined };
  }, [isHidden, hideReplies, areAlgoRelays, hideSpam, trustScoreThreshold, meetsMinTrustScore]);
}
