/*
 * Builds unsigned drafts for notes, highlights and polls. Each creator has `readContent` split the
 * typed text into content and tags, adds the tags of its own kind and the option tags, and passes
 * the result through `stabilizeDraftEvent`. Notes also get thread tags from the event they answer,
 * and both notes and polls may have to ask `eventServices` for what they lack, which is why these
 * creators are async.
 */
import type { NostrEvent } from "nostr-tools/core";
import { Highlights, ShortTextNote } from "nostr-tools/kinds";
import { AdditionalKind } from "../constants/kinds.ts";
import { PollType } from "../constants/policies.ts";
import { randomString } from "../util/randomString.ts";
import { generateBech32IdFromETag } from "./bech32Ids.ts";
import { buildOptionTags, buildQuoteTags, type NoteOptions, readContent } from "./contentTags.ts";
import { getReplaceableCoordinateFromEvent, isReplaceableKind } from "./coordinates.ts";
import { type DraftEvent, stabilizeDraftEvent } from "./draftEvent.ts";
import { eventServices } from "./eventServices.ts";
import { getRootTag } from "./references.ts";
import { buildETagWithMarker, buildPTag, buildRelayTag, buildRootATag, getEventHint } from "./tagBuilders.ts";
import { isValidPubkey } from "./userIds.ts";

type Tag = string[];

/** Names the event that a thread began with, and its author: relays of that person are told of the reply. */
async function buildRootETag(rootTag: Tag): Promise<Tag> {
  // The places in the tag are id, relay, marker and author; the marker is skipped, as "root" is
  // written anew.
  const [, id = "", relay = "", , author = ""] = rootTag;
  // A valid author in the tag spares the fetch.
  if (isValidPubkey(author)) return buildETagWithMarker(id, author, relay, "root");
  const code = generateBech32IdFromETag(rootTag);
  // A failed fetch must not stop the reply: the id from the tag is then kept and the author left
  // empty.
  const root = code ? await eventServices.fetchEvent(code).catch(() => undefined) : undefined;
  return buildETagWithMarker(root?.id ?? id, root?.pubkey ?? "", relay, "root");
}

/** What a note quotes and answers to. An answer to what began the thread names it as the root alone. */
export async function buildNoteReplyTags(
  content: string,
  parent?: NostrEvent,
): Promise<{ quoteTags: Tag[]; rootTag?: Tag; parentTag?: Tag }> {
  const quoteTags = buildQuoteTags(content);
  if (!parent) return { quoteTags };
  const root = getRootTag(parent);
  // The parent has no root, so it began the thread itself, and no parent tag is given.
  if (!root) return { quoteTags, rootTag: buildETagWithMarker(parent.id, parent.pubkey, "", "root") };
  // For a root of type "a" the second place holds a coordinate instead of an event id, so it goes
  // to `buildRootATag` and needs no lookup.
  const [, coordinate = "", relay] = root.tag;
  return {
    quoteTags,
    rootTag: root.type === "e" ? await buildRootETag(root.tag) : buildRootATag(coordinate, relay),
    parentTag: buildETagWithMarker(parent.id, parent.pubkey, "", "reply"),
  };
}

export async function createShortTextNoteDraftEvent(
  text: string,
  mentions: string[],
  { parentEvent, ...options }: NoteOptions & { parentEvent?: NostrEvent } = {},
): Promise<DraftEvent> {
  const { content, emojiTags, hashtagTags, imetaTags } = readContent(text);
  // Quotes are looked for in the content that `readContent` gives back, not in the raw text.
  const { quoteTags, rootTag, parentTag } = await buildNoteReplyTags(content, parentEvent);
  const tags = [
    ...emojiTags,
    ...hashtagTags,
    ...imetaTags,
    ...quoteTags,
    ...(rootTag ? [rootTag] : []),
    ...(parentTag ? [parentTag] : []),
    ...mentions.map((pubkey) => buildPTag(pubkey)),
    ...buildOptionTags(options),
  ];
  return stabilizeDraftEvent({ kind: ShortTextNote, content, tags });
}

/** Somebody's words, marked by the user, with a comment of the user's own. */
export function createHighlightDraftEvent(
  highlightedText: string,
  comment: string,
  source: NostrEvent,
  mentions: string[],
  options: NoteOptions = {},
): DraftEvent {
  // Only the comment is read for emoji, hashtags and quotes; the highlighted words go into the
  // event's content as they are.
  const { content, emojiTags, hashtagTags, imetaTags, quoteTags } = readContent(comment);
  const hint = getEventHint(source.id);
  // The source's author is taken out of the mentions because a `p` tag marked "author" follows
  // below; otherwise that key would be named twice. An empty comment gets no tag.
  const tags = [
    ...emojiTags,
    ...hashtagTags,
    ...imetaTags,
    ...quoteTags,
    ...mentions.filter((pubkey) => pubkey !== source.pubkey).map((pubkey) => ["p", pubkey, "", "mention"]),
    ...(content ? [["comment", content]] : []),
    isReplaceableKind(source.kind)
      ? ["a", getReplaceableCoordinateFromEvent(source), hint, "source"]
      : ["e", source.id, hint, "source"],
    ["p", source.pubkey, "", "author"],
    ...buildOptionTags(options),
  ];
  return stabilizeDraftEvent({ kind: Highlights, content: highlightedText, tags });
}

export interface PollCreateData {
  isMultipleChoice: boolean;
  /** Where the votes are collected; the author's own read relays when there are none. */
  relays: string[];
  options: string[];
  /** Seconds. */
  endsAt?: number;
}

/**
 * Limits only the author's read relays; relays that were chosen for the poll are all kept.
 */
const MAX_POLL_RELAYS = 4;

export async function createPollDraftEvent(
  author: string,
  text: string,
  mentions: string[],
  { isMultipleChoice, relays, options: labels, endsAt }: PollCreateData,
  { addClientTag, isNsfw }: Omit<NoteOptions, "protectedEvent"> = {},
): Promise<DraftEvent> {
  const { content, emojiTags, hashtagTags, imetaTags, quoteTags } = readContent(text);
  const relayUrls =
    relays.length > 0 ? relays : (await eventServices.fetchRelayList(author)).read.slice(0, MAX_POLL_RELAYS);
  // Trimming comes first, so a label of blanks alone is dropped like an empty one.
  const options = labels.map((label) => label.trim()).filter((label) => label !== "");
  // Every option gets a random id beside its label, and votes name that id, so two options with
  // equal labels remain distinct. An `endsAt` of 0 writes no tag, just like a missing one.
  const tags = [
    ...emojiTags,
    ...hashtagTags,
    ...imetaTags,
    ...quoteTags,
    ...mentions.map((pubkey) => buildPTag(pubkey)),
    ...options.map((label) => ["option", randomString(9), label]),
    ["polltype", isMultipleChoice ? PollType.MULTIPLE_CHOICE : PollType.SINGLE_CHOICE],
    ...(endsAt ? [["endsAt", String(endsAt)]] : []),
    ...relayUrls.map(buildRelayTag),
    ...buildOptionTags({ addClientTag, isNsfw }),
  ];
  return stabilizeDraftEvent({ kind: AdditionalKind.POLL, content: content.trim(), tags });
}
