/*
 * Works out what a note or comment answers to and what its thread began with. Notes say it with
 * markers or by the order of their `e` tags; comments use small letters for the parent and
 * capitals for the root. `getParentTag` and `getRootTag` settle on one tag and wrap it as a
 * reference, which `toBech32Id` turns into a code for links. `getParentStuff` adds the case of
 * something outside the network, which has no such code. Events of other kinds have neither parent
 * nor root here.
 */
import type { NostrEvent } from "nostr-tools/core";
import { GenericRepost, Repost, ShortTextNote } from "nostr-tools/kinds";
import { AdditionalKind } from "../constants/kinds.ts";
import { BoundedMap } from "../util/boundedMap.ts";
import { generateBech32IdFromATag, generateBech32IdFromETag } from "./bech32Ids.ts";
import { isReplaceableKind } from "./coordinates.ts";
import { getQuotedEventIds } from "./embeddedReferences.ts";
import { findLikelyAuthor, getFirstTagValue, tagNameEquals } from "./tags.ts";

/** What an event answers to: an event, a replaceable event by its coordinate, or something outside the network. */
export interface EventReference {
  /**
   * Always a small letter, so code that branches on it needn't care whether the tag was `e` or
   * `E`.
   */
  type: "e" | "a" | "i";
  /** As it stands in the event, so its name may be a capital letter. */
  tag: string[];
}

type Tag = string[];
type MaybeEvent = NostrEvent | null | undefined;

export function isCommentKind(kind: number): boolean {
  return kind === AdditionalKind.COMMENT || kind === AdditionalKind.VOICE_COMMENT;
}

/**
 * The order of the names decides, not that of the tags: asked for `e` and `E`, it gives the `e`
 * tag even if an `E` tag stands before it.
 */
function findTag({ tags }: NostrEvent, ...names: string[]): Tag | undefined {
  for (const name of names) {
    const tag = tags.find(tagNameEquals(name));
    if (tag) return tag;
  }
  return undefined;
}

/**
 * The marker is the fourth element, after the value and the relay, so a tag without a relay needs
 * an empty string there.
 */
function findMarkedTag({ tags }: NostrEvent, name: string, marker: string): Tag | undefined {
  return tags.find((tag) => tag[0] === name && tag[3] === marker);
}

/** Without markers the place of an `e` tag says what it is, once mentions and quotes are put aside. */
function listUnmarkedETags(note: NostrEvent): Tag[] {
  // Tags marked `root` or `reply` stay in the list. The functions below rely on that when only one
  // of the two markers is present.
  const quotedIds = getQuotedEventIds(note);
  return note.tags.filter(
    ([name, id, , marker]) => name === "e" && id && marker !== "mention" && !quotedIds.includes(id),
  );
}

export function getParentETag(event: MaybeEvent): Tag | undefined {
  if (!event) return undefined;
  // A comment on top of a thread may name only the root, which then is its parent as well.
  if (isCommentKind(event.kind)) return findTag(event, "e", "E");
  if (event.kind !== ShortTextNote) return undefined;
  // A note with a single tag marked `root` answers the root directly: no `reply` is found, and the
  // last tag left is that one.
  return findMarkedTag(event, "e", "reply") ?? listUnmarkedETags(event).at(-1);
}

export function getRootETag(event: MaybeEvent): Tag | undefined {
  if (!event) return undefined;
  // No falling back to `e` here: that tag names the parent, which may be somewhere in the middle
  // of the thread.
  if (isCommentKind(event.kind)) return findTag(event, "E");
  if (event.kind !== ShortTextNote) return undefined;
  return findMarkedTag(event, "e", "root") ?? listUnmarkedETags(event)[0];
}

function toReference(tag: Tag | undefined, type?: EventReference["type"]): EventReference | undefined {
  // Without a given type anything but a small `e` becomes `a`. Callers whose tag may have a
  // capital name or be an `i` tag must pass the type.
  return tag && { type: type ?? (tag[0] === "e" ? "e" : "a"), tag };
}

/** Whether a `k` or `K` tag names a kind whose events have a coordinate. */
function namesReplaceableKind(event: NostrEvent, name: "k" | "K"): boolean {
  const kind = getFirstTagValue(event, name) ?? "";
  // The digits are tested first because `Number("")` is 0, which would pass for the kind of a
  // profile. Values such as `web` fail here too.
  return /^\d+$/.test(kind) && isReplaceableKind(Number(kind));
}

/** What the event answers to directly. */
export function getParentTag(event: MaybeEvent): EventReference | undefined {
  if (!event) return undefined;
  if (event.kind === ShortTextNote) {
    // An article marked as root comes last: if a note has that and an `e` tag for `b`, it answers
    // `b` within the article's thread. Only without such an `e` tag is the article itself the
    // parent.
    return toReference(
      findMarkedTag(event, "a", "reply") ?? getParentETag(event) ?? findMarkedTag(event, "a", "root"),
    );
  }
  if (!isCommentKind(event.kind)) return undefined;
  // The coordinate wins over an `e` tag beside it, which names just one version of the article. If
  // there is no coordinate, the parent stays unknown.
  if (namesReplaceableKind(event, "k")) return toReference(findTag(event, "a", "A"), "a");
  return toReference(getParentETag(event), "e") ?? toReference(findTag(event, "i", "I"), "i");
}

/** What the thread that the event belongs to began with. */
export function getRootTag(event: MaybeEvent): EventReference | undefined {
  if (!event) return undefined;
  if (event.kind === ShortTextNote) {
    // The article goes first, since `getRootETag` would otherwise offer the first `e` tag, which
    // may be just the parent.
    return toReference(findMarkedTag(event, "a", "root") ?? getRootETag(event));
  }
  if (!isCommentKind(event.kind)) return undefined;
  if (namesReplaceableKind(event, "K")) return toReference(findTag(event, "A"), "a");
  return toReference(getRootETag(event), "e") ?? toReference(findTag(event, "I"), "i");
}

function toBech32Id(
  reference: EventReference | undefined,
  event: MaybeEvent,
  likelyAuthor?: string | null,
): string | undefined {
  if (!reference || !event || reference.type === "i") return undefined;
  // The guessed author matters for `e` tags only; a coordinate already contains the key. Null as
  // `likelyAuthor` also leads to the guess.
  return reference.type === "e"
    ? generateBech32IdFromETag(reference.tag, likelyAuthor ?? findLikelyAuthor(event))
    : generateBech32IdFromATag(reference.tag);
}

export function getParentBech32Id(event: MaybeEvent, likelyAuthor?: string | null): string | undefined {
  return toBech32Id(getParentTag(event), event, likelyAuthor);
}

export function getRootBech32Id(event: MaybeEvent): string | undefined {
  return toBech32Id(getRootTag(event), event);
}

/** The parent as screens link to it: an event's code, or the id of something outside the network. */
export function getParentStuff(
  event: MaybeEvent,
  likelyAuthor?: string | null,
): {
  parentEventId?: string;
  parentExternalContent?: string;
} {
  const parentEventId = getParentBech32Id(event, likelyAuthor);
  if (parentEventId) return { parentEventId };
  // For notes this is the only place where an `i` tag counts, as `getParentTag` doesn't look for
  // it in them.
  const isReply = event?.kind === ShortTextNote || (event && isCommentKind(event.kind));
  return { parentExternalContent: isReply ? findTag(event, "i", "I")?.[1] : undefined };
}

/**
 * An id is a hash over kind and tags among other things, so an answer kept under it can't become
 * outdated. The limit keeps long sessions from filling the memory.
 */
const replyAnswers = new BoundedMap<string, boolean>({ maxSize: 10_000 });

export function isReplyNoteEvent(event: NostrEvent): boolean {
  if (isCommentKind(event.kind)) return true;
  if (event.kind !== ShortTextNote) return false;
  // With `??` a remembered false counts as an answer; `||` would work it out again each time.
  const answer = replyAnswers.get(event.id) ?? getParentTag(event) !== undefined;
  replyAnswers.set(event.id, answer);
  return answer;
}

export function isRepostEvent(event: Pick<NostrEvent, "kind"> | null | undefined): boolean {
  return event?.kind === Repost || event?.kind === GenericRepost;
}
