import type { NostrEvent } from "nostr-tools/core";
import { AdditionalKind } from "../../../services/constants/kinds.ts";
import { generateBech32IdFromETag } from "../../../services/events/bech32Ids.ts";
import { parseCoordinate } from "../../../services/events/coordinates.ts";
import { getMentionedPubkeys } from "../../../services/events/embeddedReferences.ts";
import { getParentTag, isCommentKind } from "../../../services/events/references.ts";
import { getTagValues } from "../../../services/events/tags.ts";

/** Whether a note speaks to the user. Others only tag everybody in their thread. */
export async function isDirectMention(
  note: NostrEvent,
  pubkey: string,
  fetchEvent: (id: string) => Promise<NostrEvent | undefined>,
): Promise<boolean> {
  if (note.kind === AdditionalKind.POLL || getMentionedPubkeys(note).includes(pubkey)) return true;
  if (isCommentKind(note.kind)) return getTagValues(note, "p").at(-1) === pubkey;
  const parent = getParentTag(note);
  if (parent?.type === "a") return parseCoordinate(parent.tag[1] ?? "")?.pubkey === pubkey;
  if (parent?.type !== "e") return false;
  const [, , , , author] = parent.tag;
  if (author) return author === pubkey;
  const parentId = generateBech32IdFromETag(parent.tag, pubkey);
  return parentId !== undefined && (await fetchEvent(parentId))?.pubkey === pubkey;
}
