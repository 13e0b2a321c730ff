import { findSuggestionMatch, type SuggestionMatch, type Trigger } from "@tiptap/suggestion";
import { canNameAfter } from "./canNameAfter.ts";

/** The sign before the cursor with the name that is being typed, in languages without spaces, too. */
export function findNameMatch(trigger: Trigger): SuggestionMatch {
  const { nodeBefore, pos } = trigger.$position;
  const match = findSuggestionMatch({ ...trigger, allowedPrefixes: null });
  return match && canNameAfter(nodeBefore?.text?.slice(0, match.range.from - pos) ?? "") ? match : null;
}
