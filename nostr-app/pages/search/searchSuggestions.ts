import { decode } from "nostr-tools/nip19";
import type { SubRequest } from "../../services/client/relayChoice.ts";
import { HASHTAG_NAME } from "../../services/constants/patterns.ts";
import type { Profile } from "../../services/events/profile.ts";
import { holdsPrivateKey } from "../../services/util/privateKeys.ts";
import { normalizeUrl } from "../../services/util/url.ts";
import { parseNakCommand, summarizeNakFilter } from "./filterCommand.ts";

export type SearchType =
  "nak" | "note" | "profile" | "profiles" | "notes" | "hashtag" | "relay" | "externalContent";

/** One way to understand what was typed. */
export interface SearchQuery {
  type: SearchType;
  search: string;
  /** What the search box shows once it is chosen. */
  input?: string;
  /** For a filter command only. */
  request?: SubRequest;
}

/** So many people are found while somebody types. */
export const SUGGESTED_USER_COUNT = 5;

const ID = /^[\da-f]{64}$/i;
const CODE = /^(nostr:)?(npub|nprofile|note|nevent|naddr)1/i;
const WORD = new RegExp(HASHTAG_NAME, "u");

/** What to ask the user search for; nothing for ids and codes, nor for what nobody else must see. */
export function getUserSearch(input: string): string {
  const text = input.trim();
  const isCode = ID.test(text) || CODE.test(text);
  return isCode || holdsPrivateKey(text) ? "" : text;
}

function readCode(text: string): SearchQuery[] {
  // Printed codes are often in capitals.
  const code = text.toLowerCase().replace(/^nostr:/, "");
  try {
    const { type } = decode(code);
    if (type === "npub" || type === "nprofile") return [{ type: "profile", search: code }];
    if (type === "nevent" || type === "naddr" || type === "note") return [{ type: "note", search: code }];
  } catch {
    // Most texts are no codes.
  }
  return [];
}

/** What somebody may mean by a text, the likeliest first. `users` are those found for it. */
export function getSearchSuggestions(input: string, users: Profile[]): SearchQuery[] {
  const text = input.trim();
  if (!text || holdsPrivateKey(text)) return [];
  const request = parseNakCommand(text);
  if (request) return [{ type: "nak", search: summarizeNakFilter(request), request, input: text }];
  if (ID.test(text)) {
    return [
      { type: "note", search: text.toLowerCase() },
      { type: "profile", search: text.toLowerCase() },
    ];
  }
  const coded = readCode(text);
  if (coded.length > 0) return coded;

  const relayUrl = input.includes(".") ? normalizeUrl(input) : "";
  const hashtag = (WORD.exec(text)?.[0] ?? "").toLowerCase();
  return [
    { type: "notes", search: text },
    ...(relayUrl ? [{ type: "relay" as const, search: relayUrl, input: relayUrl }] : []),
    { type: "externalContent", search: text, input },
    { type: "hashtag", search: hashtag, input: `#${hashtag}` },
    ...users.map(({ npub, username }) => ({ type: "profile" as const, search: npub, input: username })),
    ...(users.length >= SUGGESTED_USER_COUNT ? [{ type: "profiles" as const, search: text }] : []),
  ];
}
