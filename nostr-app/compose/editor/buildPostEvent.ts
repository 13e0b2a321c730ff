/*
 * Turns what was written into the unsigned event that fits it. Bare codes in the text get their
 * "nostr:" form first, then the kind of parent and the poll switch decide which creator is called.
 * The cases are tried in order and the first that fits wins.
 */
import { ShortTextNote } from "nostr-tools/kinds";
import { cutText } from "../../notes/tokens/parseContent.ts";
import { bareEventParser, bareMentionParser } from "../../notes/tokens/parsers.ts";
import { createCommentDraftEvent } from "../../services/events/commentDraft.ts";
import { type DraftEvent, stabilizeDraftEvent } from "../../services/events/draftEvent.ts";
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

/** For a post under another name: the sets from which its emoji come say whose they are. */
export function leaveOutEmojiSets({ tags, ...draft }: DraftEvent): DraftEvent {
  // An emoji tag with four entries keeps its first three, and other tags stay as they are.
  return stabilizeDraftEvent({
    ...draft,
    tags: tags.map((tag) => (tag[0] === "emoji" ? tag.slice(0, 3) : tag)),
  });
}

/** Bare codes become references: only these name people and notes in every client. */
const markReferences = (text: string): string =>
  cutText(text, [bareEventParser, bareMentionParser])
    .map(({ data }) => data)
    .join("");

/** The event that says what somebody has written, not signed yet. */
export async function buildPostEvent(post: PostContent): Promise<DraftEvent> {
  const { pubkey, parentStuff, highlightedText, mentions, addClientTag, isNsfw } = post;
  const text = markReferences(post.text);
  const options = { addClientTag, isNsfw, protectedEvent: post.isProtectedEvent };
  // A string is a parent's coordinate, with no event at hand.
  const parentEvent = typeof parentStuff === "string" ? undefined : parentStuff;
  // Comes before the replies, as a highlighted passage needs its event whatever the kind. With
  // only a coordinate the post becomes a comment.
  if (highlightedText && parentEvent) {
    return createHighlightDraftEvent(highlightedText, text, parentEvent, mentions, options);
  }
  // A coordinate lands here too: `parentEvent` is undefined, so its kind differs from a short
  // note's. Only short notes are answered with short notes.
  if (parentStuff && parentEvent?.kind !== ShortTextNote) {
    return createCommentDraftEvent(text, parentStuff, mentions, options);
  }
  if (post.isPoll) {
    // Polls take no `protectedEvent`, which is why `isComplete` doesn't ask for their targets.
    return createPollDraftEvent(pubkey, text, mentions, post.pollCreateData, { addClientTag, isNsfw });
  }
  return createShortTextNoteDraftEvent(text, mentions, { ...options, ...(parentEvent && { parentEvent }) });
}
