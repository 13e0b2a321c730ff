/*
 * Turns what a user does to an event, a web page or a relay, such as reacting, reposting, voting,
 * deleting or reporting, into draft events. Each exported function works out tags and content from
 * its arguments and hands them to createDraftEvent with the fitting kind; nothing is signed or
 * sent here. They share no state and can be called in any order.
 */
import type { NostrEvent } from "nostr-tools/core";
import * as kinds from "nostr-tools/kinds";
import { AdditionalKind } from "../constants/kinds.ts";
import { getReplaceableCoordinateFromEvent, isReplaceableKind } from "./coordinates.ts";
import { createDraftEvent } from "./draftEvent.ts";
import type { EmojiInfo } from "./emojis.ts";
import { getEventAuthor } from "./eventAuthor.ts";
import { getExternalContentKind } from "./externalContent.ts";
import {
  buildATag,
  buildDTag,
  buildEmojiTag,
  buildETag,
  buildITag,
  buildKTag,
  buildProtectedTag,
  buildPTag,
  buildResponseTag,
} from "./tagBuilders.ts";
import { isProtectedEvent } from "./tags.ts";

/** Relay membership: asking to join, and leaving. */
const JOIN_REQUEST_KIND = 28934;
const LEAVE_REQUEST_KIND = 28936;

/**
 * A custom emoji becomes ":shortcode:" in the content, and its tag tells readers which picture
 * that means. A plain string goes in as it is.
 */
function readReaction(emoji: string | EmojiInfo): { content: string; emojiTags: string[][] } {
  if (typeof emoji === "string") return { content: emoji, emojiTags: [] };
  return { content: `:${emoji.shortcode}:`, emojiTags: [buildEmojiTag(emoji)] };
}

export function createReactionDraftEvent(target: NostrEvent, emoji: string | EmojiInfo = "+") {
  const { content, emojiTags } = readReaction(emoji);
  // Short text notes get no kind tag. A replaceable target is also named by its coordinate, which
  // stays the same when a new version brings a new id.
  const tags = [
    buildETag(target.id, target.pubkey),
    buildPTag(getEventAuthor(target)),
    ...(target.kind === kinds.ShortTextNote ? [] : [buildKTag(target.kind)]),
    ...(isReplaceableKind(target.kind) ? [buildATag(target)] : []),
    ...emojiTags,
  ];
  return createDraftEvent(kinds.Reaction, tags, content);
}

/** To a web page or another thing outside the network. */
export function createExternalContentReactionDraftEvent(id: string, emoji: string | EmojiInfo = "+") {
  const { content, emojiTags } = readReaction(emoji);
  const kind = getExternalContentKind(id);
  // The kind tag is left out when no kind is known for the id.
  const tags = [buildITag(id), ...(kind ? [buildKTag(kind)] : []), ...emojiTags];
  return createDraftEvent(AdditionalKind.EXTERNAL_CONTENT_REACTION, tags, content);
}

/** Carries the whole event where that is allowed and lasts, so that readers need not look for it. */
export function createRepostDraftEvent(event: NostrEvent) {
  const tags = [buildETag(event.id, event.pubkey), buildPTag(getEventAuthor(event))];
  // A protected event is only pointed to, since a copy in the content would spread it further.
  const content = isProtectedEvent(event) ? "" : JSON.stringify(event);
  if (event.kind === kinds.ShortTextNote) return createDraftEvent(kinds.Repost, tags, content);
  tags.push(buildKTag(event.kind));
  if (!isReplaceableKind(event.kind)) return createDraftEvent(kinds.GenericRepost, tags, content);
  // The copy is left out here, because the next version would make it outdated; the coordinate
  // leads to the current one.
  return createDraftEvent(kinds.GenericRepost, [...tags, buildATag(event)]);
}

export function createPollResponseDraftEvent(poll: NostrEvent, optionIds: string[]) {
  // `map` also passes an index, so buildResponseTag must not gain a second parameter that would
  // take it.
  const tags = [buildETag(poll.id, poll.pubkey), buildPTag(poll.pubkey), ...optionIds.map(buildResponseTag)];
  return createDraftEvent(AdditionalKind.POLL_RESPONSE, tags);
}

export function createDeletionRequestDraftEvent(target: NostrEvent) {
  // The coordinate covers the versions of a replaceable event, while an id would cover just one.
  // If the draft is dated 1000 and the target 1030, the request gets 1030.
  const targetTag = isReplaceableKind(target.kind)
    ? ["a", getReplaceableCoordinateFromEvent(target)]
    : ["e", target.id];
  const content = "Request for deletion of the event.";
  const draft = createDraftEvent(kinds.EventDeletion, [buildKTag(target.kind), targetTag], content);
  // It covers the versions up to its own date, and the clock of the device that made the last one may run ahead.
  return { ...draft, created_at: Math.max(draft.created_at, target.created_at) };
}

export function createReportDraftEvent(target: NostrEvent, reason: string) {
  const author = getEventAuthor(target);
  // A report on a profile is about the person, so the reason stands with the public key. Otherwise
  // it stands with the event, and the author is only named.
  if (target.kind === kinds.Metadata) return createDraftEvent(kinds.Report, [["p", author, reason]]);
  const tags = [buildPTag(author), ["e", target.id, reason]];
  if (isReplaceableKind(target.kind)) tags.push(["a", getReplaceableCoordinateFromEvent(target), reason]);
  return createDraftEvent(kinds.Report, tags);
}

export function createRelayReviewDraftEvent(relayUrl: string, text: string, stars: number) {
  // The rating is a share of five: 4 stars give "0.8" and 5 give "1". The range is not checked
  // here.
  return createDraftEvent(
    AdditionalKind.RELAY_REVIEW,
    [buildDTag(relayUrl), ["rating", String(stars / 5)]],
    text,
  );
}

export function createJoinRequestDraftEvent(inviteCode: string) {
  return createDraftEvent(JOIN_REQUEST_KIND, [["claim", inviteCode], buildProtectedTag()]);
}

export function createLeaveRequestDraftEvent() {
  return createDraftEvent(LEAVE_REQUEST_KIND, [buildProtectedTag()]);
}
