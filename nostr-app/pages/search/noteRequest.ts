/*
 * Turns a chosen search into the relays and the filter that load its notes. Text goes to the
 * search relays, a hashtag to the default relays under every listed spelling, and a filter command
 * brings its own request along.
 */
import type { SubRequest } from "../../services/client/relayChoice.ts";
import { listHashtagSpellings } from "../../services/events/contentTags.ts";
import { getDefaultRelayUrls, getSearchRelayUrls } from "../../services/relays/relayUrls.ts";
import type { SearchQuery } from "./searchSuggestions.ts";

export interface NoteRequest {
  feedId: string;
  subRequest: SubRequest;
}

/** Where the notes are that a search finds, and under which name their feed keeps its settings. */
export function createNoteRequest({ type, search, request }: SearchQuery): NoteRequest | undefined {
  if (type === "notes") {
    return { feedId: "search", subRequest: { urls: getSearchRelayUrls(), filter: { search } } };
  }
  if (type === "hashtag") {
    const filter = { "#t": listHashtagSpellings(search) };
    return { feedId: "hashtag", subRequest: { urls: getDefaultRelayUrls(), filter } };
  }
  // The remaining types give undefined, and so does a nak query that carries no request.
  return type === "nak" && request ? { feedId: "nak", subRequest: request } : undefined;
}
