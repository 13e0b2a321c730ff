import { parseNakCommand } from "./filterCommand.ts";
import type { SearchQuery, SearchType } from "./searchSuggestions.ts";

/** Notes and outside pages have addresses of their own. */
const TYPES: readonly SearchType[] = ["profile", "profiles", "notes", "hashtag", "relay", "nak"];

/** The search in the query of an address; null when it holds none that this client knows. */
export function readSearchQuery(parameters: URLSearchParams): SearchQuery | null {
  const type = TYPES.find((known) => known === parameters.get("t"));
  const search = parameters.get("q");
  const input = parameters.get("i") ?? "";
  if (!type || !search) return null;
  if (type !== "nak") return { type, search, input };
  const request = parseNakCommand(input);
  return request && { type, search, input, request };
}
