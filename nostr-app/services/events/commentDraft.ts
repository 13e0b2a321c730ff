/*
 * Builds the unsigned comment for a parent that is either an event or the identifier of something
 * external. The text is first turned into its sent form and tags; then the root of the thread is
 * derived from the parent, with a fetch only where the root's signer is missing. Root tags get
 * capital names, parent tags small ones. The date comes last, as it depends on kind, content and
 * tags together.
 */
import type { NostrEvent } from "nostr-tools/core";
import { AdditionalKind } from "../constants/kinds.ts";
import { buildOptionTags, buildQuoteTags, type NoteOptions, readContent } from "./contentTags.ts";
import { isReplaceableKind } from "./coordinates.ts";
import { type DraftEvent, stabilizeDraftEvent } from "./draftEvent.ts";
import { getEventAuthor } from "./eventAuthor.ts";
import { eventServices } from "./eventServices.ts";
import { getExternalContentKind } from "./externalContent.ts";
import { isCommentKind } from "./references.ts";
import { buildATag, buildETag, buildITag, buildKTag, buildPTag } from "./tagBuilders.ts";
import { getFirstTagValue, tagNameEquals } from "./tags.ts";

/** What a thread of comments began with: an event, or something outside the network. */
export interface CommentRoot {
  rootEventId?: string;
  /**
   * Who signed the root; `rootAuthorPubkey` is who stands behind it, and for a proven zap the two
   * differ.
   */
  rootEventPubkey?: string;
  rootCoordinateTag?: string[];
  /**
   * Text, since it may be "20" for a picture or "web" for a page.
   */
  rootKind?: string;
  rootAuthorPubkey?: string;
  /**
   * Also holds identifiers that aren't addresses, such as "isbn:1".
   */
  rootUrl?: string;
}

export interface CommentRootInfo extends CommentRoot {
  quoteTags: string[][];
  parentEvent?: NostrEvent;
  externalContent?: string;
}

function readRoot(parent: NostrEvent | string): CommentRoot {
  if (typeof parent === "string") return { rootKind: getExternalContentKind(parent), rootUrl: parent };
  // Anything but a comment begins a thread itself; a comment passes on the root that its own
  // capital tags name.
  if (!isCommentKind(parent.kind)) {
    return {
      rootCoordinateTag: isReplaceableKind(parent.kind) ? buildATag(parent, true) : undefined,
      rootEventId: parent.id,
      rootEventPubkey: parent.pubkey,
      rootKind: String(parent.kind),
      rootAuthorPubkey: getEventAuthor(parent),
    };
  }
  // Id and pubkey stand at positions 1 and 3, the relay between them is skipped; without an `E`
  // tag both stay undefined.
  const [, rootEventId, , rootEventPubkey] = parent.tags.find(tagNameEquals("E")) ?? [];
  return {
    rootCoordinateTag: parent.tags.find(tagNameEquals("A")),
    rootEventId,
    rootEventPubkey,
    rootKind: getFirstTagValue(parent, "K"),
    rootAuthorPubkey: getFirstTagValue(parent, "P"),
    rootUrl: getFirstTagValue(parent, "I"),
  };
}

export async function getCommentRootInfo(
  content: string,
  parent: NostrEvent | string,
): Promise<CommentRootInfo> {
  const info: CommentRootInfo = {
    ...readRoot(parent),
    quoteTags: buildQuoteTags(content),
    ...(typeof parent === "string" ? { externalContent: parent } : { parentEvent: parent }),
  };
  // A failed fetch only leaves the pubkey out of the root's tag; the comment is still built.
  if (info.rootEventId && !info.rootEventPubkey) {
    const root = await eventServices.fetchEvent(info.rootEventId).catch(() => undefined);
    info.rootEventPubkey = root?.pubkey;
  }
  return info;
}

function buildRootTags(root: CommentRoot): string[][] {
  const { rootCoordinateTag, rootEventId, rootEventPubkey, rootAuthorPubkey, rootKind, rootUrl } = root;
  const eventTag = rootEventId ? buildETag(rootEventId, rootEventPubkey, "", true) : undefined;
  // A coordinate wins over an id, so a replaceable root gets `A` and no `E`.
  const target = rootCoordinateTag ?? eventTag;
  return [
    ...(target ? [target] : []),
    ...(rootAuthorPubkey ? [buildPTag(rootAuthorPubkey, true)] : []),
    ...(rootKind ? [buildKTag(rootKind, true)] : []),
    ...(rootUrl ? [buildITag(rootUrl, true)] : []),
  ];
}

function buildParentTags(parent: NostrEvent | string): string[][] {
  if (typeof parent === "string") {
    const kind = getExternalContentKind(parent);
    return [buildITag(parent), ...(kind ? [buildKTag(kind)] : [])];
  }
  return [
    isReplaceableKind(parent.kind) ? buildATag(parent) : buildETag(parent.id, parent.pubkey),
    buildPTag(getEventAuthor(parent)),
    buildKTag(parent.kind),
  ];
}

/** An answer to anything but a plain note: it names both what the thread began with and what it answers directly. */
export async function createCommentDraftEvent(
  text: string,
  parent: NostrEvent | string,
  mentions: string[],
  options: NoteOptions = {},
): Promise<DraftEvent> {
  const { content, emojiTags, hashtagTags, imetaTags } = readContent(text);
  const { quoteTags, ...root } = await getCommentRootInfo(content, parent);
  const parentAuthor = typeof parent === "string" ? undefined : getEventAuthor(parent);
  // The parent's author is dropped from the mentions because buildParentTags adds that `p` itself.
  // Keep the order steady: stabilizeDraftEvent compares tags as written, and a changed order would
  // make a repeated draft a new event.
  const tags = [
    ...emojiTags,
    ...hashtagTags,
    ...quoteTags,
    ...imetaTags,
    ...mentions.filter((pubkey) => pubkey !== parentAuthor).map((pubkey) => buildPTag(pubkey)),
    ...buildRootTags(root),
    ...buildParentTags(parent),
    ...buildOptionTags(options),
  ];
  return stabilizeDraftEvent({ kind: AdditionalKind.COMMENT, content, tags });
}
