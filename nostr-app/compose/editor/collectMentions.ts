import type { NostrEvent } from "nostr-tools/core";
import { decode } from "nostr-tools/nip19";
import { getNodeCode } from "../../notes/tokens/contentNode.ts";
import { cutText } from "../../notes/tokens/parseContent.ts";
import {
  bareEventParser,
  bareMentionParser,
  eventParser,
  mentionParser,
} from "../../notes/tokens/parsers.ts";
import { getEventAuthor } from "../../services/events/eventAuthor.ts";
import { isValidPubkey } from "../../services/events/userIds.ts";

/** Bare codes count, too: a post goes out with "nostr:" before them. */
const REFERENCES = [eventParser, mentionParser, bareEventParser, bareMentionParser];

export interface CollectedMentions {
  /** Whom the text names or quotes, in its order. */
  pubkeys: string[];
  /** Who else is named by the note that is answered. */
  relatedPubkeys: string[];
  parentEventPubkey: string | undefined;
  /** Codes of quoted notes whose authors are not known yet. */
  unknownCodes: string[];
}

/** Whom a post is about to notify. `quotedAuthors` has the authors of quoted notes by code; null is nobody to notify. */
export function collectMentions(
  text: string,
  parent: NostrEvent | undefined,
  quotedAuthors: ReadonlyMap<string, string | null>,
): CollectedMentions {
  const parentEventPubkey = parent && getEventAuthor(parent);
  const pubkeys = new Set<string>();
  const unknownCodes = new Set<string>();
  for (const node of cutText(text, REFERENCES)) {
    if (node.type === "text") continue;
    const code = getNodeCode(node.data);
    const named = readPubkey(code);
    const author = named === undefined ? quotedAuthors.get(code) : named;
    if (author === undefined) unknownCodes.add(code);
    else if (author && author !== parentEventPubkey) pubkeys.add(author);
  }
  const related = (parent?.tags ?? [])
    .filter(([name]) => name === "p" || name === "P")
    .map(([, pubkey = ""]) => pubkey)
    // Relays refuse a note that names somebody who can't exist.
    .filter((pubkey) => isValidPubkey(pubkey) && pubkey !== parentEventPubkey && !pubkeys.has(pubkey));
  return {
    pubkeys: [...pubkeys],
    relatedPubkeys: [...new Set(related)],
    parentEventPubkey,
    unknownCodes: [...unknownCodes],
  };
}

/** Null for a code that can't be read; nothing for one that doesn't say who wrote what it stands for. */
function readPubkey(code: string): string | null | undefined {
  try {
    const { type, data } = decode(code);
    if (type === "npub") return data;
    return type === "nprofile" || type === "naddr" ? data.pubkey : undefined;
  } catch (error) {
    console.warn("A mention has an unreadable code:", code, error);
    return null;
  }
}
