import { attempt } from "./attempt.ts";
import { randomId } from "./randomId.ts";

/** What tells that the tab shows another entry of its history, or the same one with another state. */
export const ENTRY_EVENTS = ["popstate", "hashchange", "pushState", "replaceState"];

/**
 * Adds to the state of the shown entry, without an event: browsers refuse it silently after a hundred times in a few seconds,
 * and who tries again at the next event would never end.
 */
export const noteInEntry = (notes: object) =>
  attempt(() => History.prototype.replaceState.call(history, { ...history.state, ...notes }, ""));

/**
 * Names the shown entry of the tab's history. Safari before 26.2 doesn't name them: there the name lies in its state, and so
 * it does where two entries stand for one.
 */
export function getEntryKey(): string {
  const known: unknown = history.state?.entry ?? globalThis.navigation?.currentEntry?.key;
  if (typeof known === "string") return known;
  const key = randomId();
  noteInEntry({ entry: key });
  return key;
}
