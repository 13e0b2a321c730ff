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

export function deleteVerifier(): void {
  store.session.del(KEY);
  store.sessionCookie.del(KEY);
}
