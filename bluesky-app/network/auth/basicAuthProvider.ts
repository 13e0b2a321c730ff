/*
 * Exchanges a handle and password for a session that is kept in memory and in the browser's store.
 * The first getSession reads the store and later calls answer from memory, while isSignedIn and
 * isCurrent read the store anew. A new sign-in replaces the session in both places, and a sign-out
 * deletes it and forgets it.
 */
import { getServiceEndpointForHandle, type IdentityResolver } from "../atproto.ts";
import { fetchFromServer } from "../oauth.ts";
import { BasicAuthSession } from "./basicAuthSession.ts";
import { LoginFailedError } from "./errors.ts";
import type { AccountEntry, AuthProvider, LoginArgs } from "./provider.ts";

function readReason(body: unknown): string | null {
  return typeof body === "object" && body !== null && "error" in body && typeof body.error === "string"
    ? body.error
    : null;
}

/** Signing in with a password, or with the tokens that the host app has left in the store. One account. */
export class BasicAuthProvider implements AuthProvider {
  readonly #identityResolver: Pick<IdentityResolver, "resolveEndpoint">;
  #session: BasicAuthSession | null = null;
  /**
   * Tells a store not read yet from one that held no session; #session is null in both cases.
   */
  #isLoaded = false;

  constructor({ identityResolver }: { identityResolver: Pick<IdentityResolver, "resolveEndpoint"> }) {
    this.#identityResolver = identityResolver;
  }

  async getSession(did?: string | null): Promise<BasicAuthSession | null> {
    if (!this.#isLoaded) {
      this.#session = BasicAuthSession.fromLocalStorage();
      this.#isLoaded = true;
    }
    return did && this.#session?.did !== did ? null : this.#session;
  }

  /**
   * Reads the store and not #session, so that a sign-out in another tab shows here at once.
   */
  isSignedIn(did: string): boolean {
    return BasicAuthSession.fromLocalStorage()?.did === did;
  }

  isCurrent(did: string): boolean {
    return this.isSignedIn(did);
  }

  async login({ handle, password, signal }: LoginArgs): Promise<BasicAuthSession> {
    const pds = await getServiceEndpointForHandle(handle, this.#identityResolver);
    const response = await fetchFromServer(
      `${pds.replace(/\/$/, "")}/xrpc/com.atproto.server.createSession`,
      {
        method: "POST",
        headers: { "Content-Type": "application/json" },
        body: JSON.stringify({ identifier: handle, password }),
      },
    );
    if (!response.ok) {
      // A body that is not JSON gives a null reason, so the caller still gets the status and no
      // parse error.
      throw new LoginFailedError(response.status, readReason(await response.json().catch(() => null)));
    }
    const { accessJwt, refreshJwt }: { accessJwt: string; refreshJwt: string } = await response.json();
    // Has to come before anything is kept: a sign-in aborted by a newer one throws here and
    // replaces no session.
    signal?.throwIfAborted();
    const session = new BasicAuthSession(accessJwt, refreshJwt);
    this.#session = session;
    this.#isLoaded = true;
    session.save();
    return session;
  }

  async logout(): Promise<void> {
    // Goes through getSession so that a sign-out before the store was ever read still finds the
    // session to delete.
    (await this.getSession())?.delete();
    this.#session = null;
  }

  async listAccounts(): Promise<AccountEntry[]> {
    const session = await this.getSession();
    if (!session) return [];
    return [{ did: session.did, handle: session.handle, pdsUrl: null, needsReauth: false }];
  }

  supportsMultipleAccounts(): boolean {
    return false;
  }
}
