import { store } from "../storage/store.ts";

const KEY = "codeVerifier";

/*
 * The secret lies twice: cookies outlive the way through another site, and the tab's own copy is safe from sign-ins in
 * other tabs.
 */
export function keepVerifier(verifier: string): void {
  store.session.set(KEY, verifier);
  store.sessionCookie.set(KEY, verifier);
}

export function readVerifier(): string | null {
  return store.session.get(KEY) ?? store.sessionCookie.get(KEY);
}

const BEGUN_KEY = "signInBegunAt";
const LONGEST_SIGN_IN_MS = 3_600_000;

/** The tab's own copy is safe from sign-ins in other tabs. */
export function noteBeginning(): void {
  const now = String(Date.now());
  for (const storage of [store.local, store.session]) storage.set(BEGUN_KEY, now);
}

/** Whether a sign-in is under way here, once for each. Anybody can link to this page with a code for another account. */
export function takeBeginning(): boolean {
  const begunAt = store.session.get(BEGUN_KEY) ?? store.local.get(BEGUN_KEY);
  store.session.del(BEGUN_KEY);
  if (store.local.get(BEGUN_KEY) === begunAt) store.local.del(BEGUN_KEY);
  return begunAt !== null && Date.now() - Number(begunAt) < LONGEST_SIGN_IN_MS;
}

export function deleteVerifier(): void {
  store.session.del(KEY);
  store.sessionCookie.del(KEY);
}
