import type { NostrEvent } from "nostr-tools/core";
import { Reaction } from "nostr-tools/kinds";
import { SUPPORTED_KINDS } from "../../services/constants/kinds.ts";
import { getEventAuthor } from "../../services/events/eventAuthor.ts";
import { getTagValues, isMentioningMutedUsers } from "../../services/events/tags.ts";

export interface NotificationFilter {
  /** The account that is told. */
  pubkey?: string | null;
  mutePubkeySet: Set<string>;
  hideContentMentioningMutedUsers: boolean;
  meetsMinTrustScore: (pubkey: string) => Promise<boolean>;
}

/** A reaction names everybody in the thread; the last one is the author of what it is about. */
function isReactionToOwn(event: NostrEvent, pubkey: string | null | undefined): boolean {
  if (pubkey && getTagValues(event, "p").at(-1) !== pubkey) return false;
  return SUPPORTED_KINDS.includes(Number(getTagValues(event, "k").at(-1) ?? 1));
}

/** Whether the user is to hear of the event. */
export async function filterNotification(
  event: NostrEvent,
  { pubkey, mutePubkeySet, hideContentMentioningMutedUsers, meetsMinTrustScore }: NotificationFilter,
): Promise<boolean> {
  const author = getEventAuthor(event);
  if (mutePubkeySet.has(author)) return false;
  if (hideContentMentioningMutedUsers && isMentioningMutedUsers(event, mutePubkeySet)) return false;
  if (!(await meetsMinTrustScore(author))) return false;
  return event.kind !== Reaction || isReactionToOwn(event, pubkey);
}
