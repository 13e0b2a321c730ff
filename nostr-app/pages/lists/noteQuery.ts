/*
 * Page parameters become a tagged union, in which hashtags and searches carry ready relay requests
 * and a domain carries only its name. The first non-empty one of t, s and d wins.
 */
import type { SubRequest } from "../../services/client/relayChoice.ts";
import { listHashtagSpellings } from "../../services/events/contentTags.ts";
import { getDefaultRelayUrls, getSearchRelayUrls } from "../../services/relays/relayUrls.ts";

export type NoteQuery =
  | { type: "hashtag" | "search"; value: string; subRequests: SubRequest[] }
  | { type: "domain"; value: string };

/** What the address of a note list asks for; nothing when it asks for nothing. */
export function readNoteQuery(parameters: URLSearchParams): NoteQuery | undefined {
  // parseInt reads leading digits, so 30023abc gives 30023, while x and an empty text give NaN.
  const numbers = parameters.getAll("k").map((kind) => Number.parseInt(kind, 10));
  // NaN fails this comparison as negative numbers do, so both are dropped here.
  const chosenKinds = numbers.filter((kind) => kind >= 0);
  // With nothing left the filter gets no kinds field at all, which leaves the kinds open.
  const kinds = chosenKinds.length > 0 ? { kinds: chosenKinds } : {};

  const hashtag = parameters.get("t");
  if (hashtag) {
    const filter = { "#t": listHashtagSpellings(hashtag), ...kinds };
    const subRequests = [{ urls: getDefaultRelayUrls(), filter }];
    return { type: "hashtag", value: hashtag, subRequests };
  }
  const search = parameters.get("s");
  if (search) {
    const subRequests = [{ urls: getSearchRelayUrls(), filter: { search, ...kinds } }];
    return { type: "search", value: search, subRequests };
  }
  const domain = parameters.get("d");
  return domain ? { type: "domain", value: domain } : undefined;
}
