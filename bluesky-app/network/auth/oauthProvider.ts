import { readEnv } from "../../core/env.ts";
import { leaveTo } from "../../core/pageLife/leavePage.ts";
import { isDev, loadModule, loadOnce } from "../../core/utils.ts";
import type { IdentityResolver } from "../atproto.ts";
import { getCurrentDid } from "../oauth/accounts.ts";
import {
  HandleNotFoundError,
  InvalidAuthUrlError,
  type OauthClient,
  readSessionRecord,
  type Session,
} from "../oauth.ts";
import { AuthError, InvalidUsernameError } from "./errors.ts";
import { lendAccount } from "./lendAccount.ts";
import type { AccountEntry, AuthProvider, LoginArgs } from "./provider.ts";

/** Signing in at the account's own authorization server. Any number of accounts. */
export class OAuthProvider implements AuthProvider {
  readonly #identityResolver: Pick<IdentityResolver, "resolveEndpoint">;
  readonly getClient = loadOnce(() => this.#loadClient());
  /** Another tab may go on as somebody else; this page stays with the account that it was built for. */
  #pageDid: string | undefined;

  constructor({ identityResolver }: { identityResolver: Pick<IdentityResolver, "resolveEndpoint"> }) {
    this.#identityResolver = identityResolver;
  }

  async #loadClient(): Promise<OauthClient> {
    const { hostName } = readEnv();
    const { OauthClient } = await loadModule(() => import("../oauth/client.ts"));
    return OauthClient.load({
      clientId: `https://${hostName}/oauth-client-metadata.json`,
      redirectUri: `https://${hostName}/callback.html`,
      identityResolver: this.#identityResolver,
    });
  }

  async getSession(did?: string | null): Promise<Session | null> {
    const session = await (await this.getClient()).getSession(did ?? this.#pageDid);
    if (!did && session && !this.#pageDid) {
      this.#pageDid = session.did;
      lendAccount(session.did);
    }
    return session;
  }

  isSignedIn(did: string): boolean {
    return readSessionRecord(did) !== null;
  }

  isCurrent(did: string): boolean {
    return this.isSignedIn(did) && getCurrentDid() === did;
  }

  async login({ handle, did, returnTo, signal }: LoginArgs): Promise<never> {
    const client = await this.getClient();
    let url: string;
    try {
      url = await client.getAuthorizationUrl(handle, {
        did,
        scope: readEnv().oauthScopes,
        state: { loopback: isDev(), returnTo: returnTo ?? null },
      });
    } catch (error) {
      if (error instanceof HandleNotFoundError) throw new InvalidUsernameError();
      if (error instanceof InvalidAuthUrlError) throw new AuthError(error);
      throw error;
    }
    signal?.throwIfAborted();
    return leaveTo(url);
  }

  /** Completes a sign-in on the page that the authorization server sends the browser to. */
  async handleOauthCallback(url: string): Promise<Session> {
    const query = new URLSearchParams(url.split("?")[1]);
    const code = query.get("code");
    const state = query.get("state");
    const iss = query.get("iss");
    if (!code || !state || !iss) throw new Error("Missing code, state, or iss in callback");
    return (await this.getClient()).handleCallback({ code, state, iss });
  }

  async logout(did?: string | null): Promise<void> {
    await (await this.getClient()).revoke(did ?? this.#pageDid);
  }

  async listAccounts(): Promise<AccountEntry[]> {
    return (await this.getClient()).listAccounts();
  }

  async switchToAccount(did: string): Promise<void> {
    await (await this.getClient()).switchToAccount(did);
  }

  async removeAccount(did: string): Promise<void> {
    await (await this.getClient()).removeAccount(did);
  }

  supportsMultipleAccounts(): boolean {
    return true;
  }
}
