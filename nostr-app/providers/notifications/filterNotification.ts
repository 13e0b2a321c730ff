import type { NostrEvent } from "nostr-tools/core";
import { Reaction, Zap } from "nostr-tools/kinds";
import { SUPPORTED_KINDS } from "../../services/constants/kinds.ts";
import { getEventAuthor } from "../../services/events/eventAuthor.ts";
import { getTagValues, isMentioningMutedUsers } from "../../services/events/tags.ts";
import { parseZapReceipt } from "../../services/events/zapReceipt.ts";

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

/** A receipt can tag more people than the one who was paid. */
function isForSomebodyElse(event: NostrEvent, pubkey: string | null | undefined): boolean {
  return Boolean(pubkey) && event.kind === Zap && parseZapReceipt(event)?.recipientPubkey !== pubkey;
}

/** Whether the user is to hear of the event. */
export async function filterNotification(
  event: NostrEvent,
  { pubkey, mutePubkeySet, hideContentMentioningMutedUsers, meetsMinTrustScore }: NotificationFilter,
): Promise<boolean> {
  if (isForSomebodyElse(event, pubkey)) return false;
  const author = getEventAuthor(event);
  if (mutePubkeySet.has(author)) return false;
  if (hideContentMentioningMutedUsers && isMentioningMutedUsers(event, mutePubkeySet)) return false;
  if (!(await meetsMinTrustScore(author))) return false;
  return event.kind !== Reaction || isReactionToOwn(event, pubkey);
}
