import type { NostrEvent } from "nostr-tools/core";
import { decode } from "nostr-tools/nip19";
import { EMBEDDED_EVENT_REGEX, EMBEDDED_MENTION_REGEX } from "../constants/patterns.ts";
import { BoundedMap } from "../util/boundedMap.ts";

type Written = Pick<NostrEvent, "id" | "content">;

/** Most notes name nothing, and share this. */
const NOTHING: string[] = [];

/** Lists ask this of every note at every drawing. Events never change, so an answer stays true. */
function remember(read: (content: string) => string[]): (event: Written) => string[] {
  const answers = new BoundedMap<string, string[]>({ maxSize: 10_000 });
  return ({ id, content }) => {
    const known = answers.get(id);
    if (known) return known;
    const found = read(content);
    const answer = found.length > 0 ? found : NOTHING;
    answers.set(id, answer);
    return answer;
  };
}

/** What the codes of a text stand for; those that can't be read are left out. */
function decodeReferences(content: string, pattern: RegExp): ReturnType<typeof decode>[] {
  return Array.from(content.matchAll(pattern), ([, code = ""]) => code).flatMap((code) => {
    try {
      return [decode(code)];
    } catch {
      return [];
    }
  });
}

/** Ids of the notes that the text quotes, in their order. */
export const getQuotedEventIds = remember((content) =>
  decodeReferences(content, EMBEDDED_EVENT_REGEX).flatMap(({ type, data }) => {
    if (type === "note") return [data];
    return type === "nevent" ? [data.id] : [];
  }),
);

/** The people whom the text names, each once. */
export const getMentionedPubkeys = remember((content) => {
  const pubkeys = decodeReferences(content, EMBEDDED_MENTION_REGEX).flatMap(({ type, data }) => {
    if (type === "npub") return [data];
    return type === "nprofile" ? [data.pubkey] : [];
  });
  return [...new Set(pubkeys)];
});
