import type { StoredStatus } from "./states.ts";

/** As servers say it of quotes */
type BarredState = "blocked_account" | "muted_account";

/** By the address of the account: every server has the same for it. */
const barred = new Map<string, { state: BarredState; endsAtMs: number }>();
const listeners = new Set<() => void>();

/** Notes that the user has muted or blocked somebody, for a time or for good. Lists that were read before hold their posts. */
export function barPerson(
  { url }: { url: string },
  state: BarredState = "blocked_account",
  seconds = 0,
): void {
  barred.set(url, { state, endsAtMs: seconds ? Date.now() + seconds * 1000 : Number.POSITIVE_INFINITY });
  for (const listener of listeners) listener();
}

export function unbarPerson({ url }: { url: string }): void {
  barred.delete(url);
  for (const listener of listeners) listener();
}

/** Whether somebody was muted or blocked since the page was loaded. Nobody is where a post lacks its author. */
export function getBarredState(account: { url: string } | null | undefined): BarredState | undefined {
  const found = account && barred.get(account.url);
  return found && found.endsAtMs > Date.now() ? found.state : undefined;
}

/** Whether the post, or what it boosts, comes from somebody who was muted or blocked since the page was loaded. */
export function isFromBarred({ account, reblog }: StoredStatus): boolean {
  return Boolean(getBarredState(account) ?? getBarredState(reblog?.account));
}

export function watchBarredPeople(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}
