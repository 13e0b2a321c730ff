import { ShortTextNote } from "nostr-tools/kinds";
import { createCommentDraftEvent } from "../../services/events/commentDraft.ts";
import type { DraftEvent } from "../../services/events/draftEvent.ts";
import {
  createHighlightDraftEvent,
  createPollDraftEvent,
  createShortTextNoteDraftEvent,
  type PollCreateData,
} from "../../services/events/noteDrafts.ts";
import type { Stuff } from "../../services/threads/stuff.ts";

export interface PostContent {
  /** Who signs. */
  pubkey: string;
  parentStuff?: Stuff | undefined;
  highlightedText?: string | undefined;
  text: string;
  mentions: string[];
  isPoll: boolean;
  pollCreateData: PollCreateData;
  addClientTag: boolean;
  isProtectedEvent: boolean;
  isNsfw: boolean;
}

/** The event that says what somebody has written, not signed yet. */
export async function buildPostEvent(post: PostContent): Promise<DraftEvent> {
  const { pubkey, parentStuff, highlightedText, text, mentions, addClientTag, isNsfw } = post;
  const options = { addClientTag, isNsfw, protectedEvent: post.isProtectedEvent };
  const parentEvent = typeof parentStuff === "string" ? undefined : parentStuff;
  if (highlightedText && parentEvent) {
    return createHighlightDraftEvent(highlightedText, text, parentEvent, mentions, options);
  }
  if (parentStuff && parentEvent?.kind !== ShortTextNote) {
    return createCommentDraftEvent(text, parentStuff, mentions, options);
  }
  if (post.isPoll) {
    return createPollDraftEvent(pubkey, text, mentions, post.pollCreateData, { addClientTag, isNsfw });
  }
  return createShortTextNoteDraftEvent(text, mentions, { ...options, ...(parentEvent && { parentEvent }) });
}
