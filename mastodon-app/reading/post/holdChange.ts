import { subscribeEntry } from "../../core/state/entries.ts";
import { states } from "../../core/state/states.ts";
import { statusKey } from "../../core/state/statuses.ts";

/** So old can an answer be: the service worker gives some from its cache. */
const HOLD_MS = 300_000;

/** What ends a hold, by post and by what has changed in it */
const held = new Map<string, () => void>();

/**
 * Keeps what the user has just done to a stored post against answers that were given before. `apply` changes the post
 * unless that shows it already. Gives a function that ends it; so does the next change of the same `subject`.
 */
export function holdChange(
  id: string,
  instance: string | undefined,
  subject: string,
  apply: () => void,
): () => void {
  const key = statusKey(id, instance) ?? "";
  const name = `${subject} ${key}`;
  held.get(name)?.();
  apply();
  const unsubscribe = subscribeEntry(states.statuses, key, apply);
  const end = () => {
    unsubscribe();
    clearTimeout(timer);
    if (held.get(name) === end) held.delete(name);
  };
  const timer = setTimeout(end, HOLD_MS);
  held.set(name, end);
  return end;
}
