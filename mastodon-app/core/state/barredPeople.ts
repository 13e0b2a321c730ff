import type { StoredStatus } from "./states.ts";

/** Until when, by the address of the account: every server has the same for it. */
const barred = new Map<string, number>();
const listeners = new Set<() => void>();

/** Notes that the user has muted or blocked somebody, for a time or for good. Lists that were read before hold their posts. */
export function barPerson({ url }: { url: string }, seconds = 0): void {
  barred.set(url, seconds ? Date.now() + seconds * 1000 : Number.POSITIVE_INFINITY);
  for (const listener of listeners) listener();
}

export function unbarPerson({ url }: { url: string }): void {
  barred.delete(url);
}

/** Whether the post, or what it boosts, comes from somebody who was muted or blocked since the page was loaded. */
export function isFromBarred({ account, reblog }: StoredStatus): boolean {
  return [account.url, reblog?.account.url].some((url) => url && (barred.get(url) ?? 0) > Date.now());
}

export function watchBarredPeople(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}
