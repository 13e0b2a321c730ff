/*
 * Decides whether a notification concerns the user directly, by finding what the event acts on and
 * comparing its author with the user. A failed lookup is not caught here and reaches the caller.
 */
import type { NostrEvent } from "nostr-tools/core";
import { Reaction, ShortTextNote } from "nostr-tools/kinds";
import { findRepostTarget } from "../../../providers/hooks/useRepostTarget.ts";
import { AdditionalKind } from "../../../services/constants/kinds.ts";
import { generateBech32IdFromATag, generateBech32IdFromETag } from "../../../services/events/bech32Ids.ts";
import { isCommentKind, isRepostEvent } from "../../../services/events/references.ts";
import { tagNameEquals } from "../../../services/events/tags.ts";
import { clientService } from "../../../services/singletons.ts";
import { isDirectMention } from "./isDirectMention.ts";

/** What a reaction is to. Mostly it is the reader's own. */
export function getReactedId({ tags }: NostrEvent, pubkey: string | null): string | undefined {
  const aTag = tags.findLast(tagNameEquals("a"));
  const eTag = tags.findLast(tagNameEquals("e"));
  // An a tag is tried first and an e tag only if that gives no code; of several, the last counts.
  // With two e tags and no a tag, the second is used.
  return (aTag && generateBech32IdFromATag(aTag)) ?? (eTag && generateBech32IdFromETag(eTag, pubkey));
}

/** Whether somebody has done it to the user, or to what is theirs; other things only happen around them. */
export async function isDirectNotification(event: NostrEvent, pubkey: string): Promise<boolean> {
  const { fetchEvent } = clientService;
  if (event.kind === Reaction) {
    const id = getReactedId(event, pubkey);
    // A target that is not found gives undefined, which equals no pubkey, so the answer is false.
    return id !== undefined && (await fetchEvent(id))?.pubkey === pubkey;
  }
  if (isRepostEvent(event)) return (await findRepostTarget(event))?.pubkey === pubkey;
  const isMention =
    event.kind === ShortTextNote || event.kind === AdditionalKind.POLL || isCommentKind(event.kind);
  // Whatever is no reaction, repost, note, poll or comment counts as direct without any lookup.
  return !isMention || isDirectMention(event, pubkey, fetchEvent);
}
