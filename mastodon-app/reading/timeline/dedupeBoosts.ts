/*
 * Filters a page against a stored record that ties each boosted post, by instance, to the first
 * boost that brought it.
 */
import type { StoredStatus } from "../../core/state/states.ts";
import { store } from "../../core/storage/store.ts";
import { isRecord } from "../../core/util/isRecord.ts";

const MAX_REMEMBERED = 100;

/** Leaves out boosts of posts that the user has already got through another boost. */
export function dedupeBoosts<Post extends StoredStatus>(posts: readonly Post[], instance: string): Post[] {
  const seen: Record<string, unknown> = { ...store.account.get("boostedStatusIDs", isRecord) };
  const kept = posts.filter(({ id, reblog }) => {
    if (!reblog) return true;
    const key = `${instance}-${reblog.id}`;
    // The first boost keeps its claim, so it passes again on a reload.
    seen[key] ??= id;
    return seen[key] === id;
  });
  // Entries stand in the order they were added, so the oldest drop out.
  store.account.set("boostedStatusIDs", Object.fromEntries(Object.entries(seen).slice(-MAX_REMEMBERED)));
  return kept;
}
