import type { NostrEvent } from "nostr-tools/core";
import { GenericRepost, Highlights, Reaction, Repost, ShortTextNote, Zap } from "nostr-tools/kinds";
import { AdditionalKind } from "../../../services/constants/kinds.ts";
import type { NotificationFilter } from "../../../services/constants/tabs.ts";
import { getMentionedPubkeys } from "../../../services/events/embeddedReferences.ts";
import { getParentStuff, isCommentKind } from "../../../services/events/references.ts";

const TYPE_BY_KIND: Record<number, NotificationFilter> = {
  [Reaction]: "likes",
  [Repost]: "reposts",
  [GenericRepost]: "reposts",
  [Zap]: "zaps",
  [Highlights]: "highlights",
  [AdditionalKind.POLL_RESPONSE]: "pollResponses",
  [AdditionalKind.POLL]: "mentions",
};

/** What somebody did that `pubkey` is told of; null for what is no notification. */
export function getNotificationType(event: NostrEvent, pubkey?: string | null): NotificationFilter | null {
  const type = TYPE_BY_KIND[event.kind];
  if (type) return type;
  if (event.kind !== ShortTextNote && !isCommentKind(event.kind)) return null;
  if (pubkey && getMentionedPubkeys(event).includes(pubkey)) return "mentions";
  const { parentEventId, parentExternalContent } = getParentStuff(event);
  const isReply = parentEventId !== undefined || parentExternalContent !== undefined;
  return isReply || event.kind !== ShortTextNote ? "replies" : "quotes";
}
