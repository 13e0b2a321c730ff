import { HOST_APP_HOST_NAME } from "../core/config.ts";
import { readEnv } from "../core/env.ts";
import { linkToLogin, validateReturnToParam } from "../core/navigation.ts";
import { onStay, redirectTo, reloadPage } from "../core/pageLife/leavePage.ts";
import { forgetUnsentOf, isNative, isPageHeld, withTimeout } from "../core/utils.ts";
import type { IdentityResolver } from "./atproto.ts";
import { BasicAuthProvider } from "./auth/basicAuthProvider.ts";
import { OAuthProvider } from "./auth/oauthProvider.ts";
import type { AccountEntry, AuthProvider, AuthSession, LoginArgs } from "./auth/provider.ts";
import { getMissingScopes, isScopeGranted } from "./auth/scopes.ts";

export { BasicAuthProvider } from "./auth/basicAuthProvider.ts";
export { BasicAuthSession } from "./auth/basicAuthSession.ts";
export {
  AuthError,
  InvalidUsernameError,
  LoginFailedError,
  RefreshTokenError,
} from "./auth/errors.ts";
export { parseJwt } from "./auth/jwt.ts";
export { getLoginErrorAdvice, getLoginErrorMessage } from "./auth/loginAdvice.ts";
export { OAuthProvider } from "./auth/oauthProvider.ts";
export type { AccountEntry, AuthProvider, AuthSession, LoginArgs } from "./auth/provider.ts";
export { getMissingScopes } from "./auth/scopes.ts";

const LOGIN_TIMEOUT_MS = 10_000;

interface Grant {
  scope?: string | null | undefined;
  requestedScope?: string | null | undefined;
}

/** What this build needs and the sign-in never asked for. Servers leave out scopes that they don't know. */
function findMissingScopes({ scope, requestedScope }: Grant): string[] {
  // A password session has no scope, and may do everything.
  if (typeof scope !== "string") return [];
  const { oauthScopes, oauthOptionalScopes } = readEnv();
  const dispensable = `${oauthOptionalScopes ?? ""} ${requestedScope ?? ""}`;
  return getMissingScopes(scope, oauthScopes ?? "", dispensable);
}

/**
 * Signing in and out, the accounts of this device and what they have granted. Whatever changes who is signed in
 * ends in a new page; such an operation never completes.
 */
export class Auth {
  readonly provider: AuthProvider;
  /** Comes before a sign-out at the page's start, when no screen is there yet to see to it. */
  beforeEarlySignOut: (() => Promise<void>) | null = null;
  #latestLogin = new AbortController();
  /** Who was signed in when this page began; everything on it was built for them. */
  #sessionAtStart: Promise<AuthSession | null> | undefined;

  constructor(provider: AuthProvider) {
    if (!provider) throw new Error("Auth requires a provider");
    this.provider = provider;
  }

  getSession(did?: string | null): Promise<AuthSession | null> {
    const session = this.provider.getSession(did);
    this.#sessionAtStart ??= session;
    return session;
  }

  /**
   * No tab goes on as somebody who has signed out in another one. A page that holds something unsent stays: until the
   * account has signed in again, its session sends nothing.
   */
  leaveWhenSignedOut(did: string): void {
    window.addEventListener("storage", () => {
      if (!this.provider.isSignedIn(did) && !isPageHeld()) void redirectTo(linkToLogin());
    });
  }

  logout(did?: string | null): Promise<void> {
    return this.provider.logout(did);
  }

  /**
   * Past the time limit the caller is told so, but a sign-in that still succeeds counts, unless another one has
   * begun meanwhile.
   */
  login(
    args: LoginArgs,
    { timeout = LOGIN_TIMEOUT_MS }: { timeout?: number | null } = {},
  ): Promise<AuthSession> {
    this.#latestLogin.abort();
    const latest = new AbortController();
    this.#latestLogin = latest;
    args.signal?.addEventListener("abort", () => latest.abort());
    const login = () => this.provider.login({ ...args, signal: latest.signal });
    return timeout ? withTimeout(login, timeout) : login();
  }

  supportsMultipleAccounts(): boolean {
    return this.provider.supportsMultipleAccounts?.() ?? false;
  }

  async listAccounts(): Promise<AccountEntry[]> {
    const accounts = (await this.provider.listAccounts?.()) ?? [];
    return accounts.map((account) => ({
      ...account,
      needsReauth: account.needsReauth || findMissingScopes(account).length > 0,
    }));
  }

  async switchAccount(did: string): Promise<never> {
    if (!this.provider.switchToAccount) throw new Error("Account switching is not supported");
    const session = await this.getSession();
    await this.provider.switchToAccount(did);
    // Whoever stays for the sake of something unsent is not the other account at the next reload either.
    const stopWaiting = onStay(() => {
      stopWaiting();
      if (session) void this.provider.switchToAccount?.(session.did);
    });
    return reloadPage();
  }

  /** Completes only when the removed account was not the current one. */
  async removeAccount(did: string): Promise<void> {
    if (!this.provider.removeAccount) throw new Error("Account removal is not supported");
    const accounts = await this.listAccounts();
    const session = await this.getSession();
    const isCurrent = session?.did === did;
    const next = accounts.find((account) => account.did !== did);
    if (isCurrent && next) await this.provider.switchToAccount?.(next.did);
    await this.provider.removeAccount(did);
    // Not before: other tabs keep what they hold for an account that is signed in.
    await forgetUnsentOf(did);
    if (!isCurrent) return;
    return next ? reloadPage() : redirectTo(linkToLogin());
  }

  async requireAuth(): Promise<AuthSession> {
    const session = await this.getSession();
    if (!session) {
      // The history entry keeps its state: by that, "Back" on the sign-in screen finds the page before this one.
      window.history.replaceState(window.history.state, "", linkToLogin());
      return reloadPage();
    }
    // Somebody has signed in in another tab, and this page is a visitor's.
    return (await this.#sessionAtStart) ? session : reloadPage();
  }

  /** For screens that only signed-out users need, unless they are adding an account or have just failed to. */
  async requireNoAuth(): Promise<null> {
    const query = new URLSearchParams(window.location.search);
    if (query.get("addAccount") === "1" || query.has("error_message")) return null;
    if (!(await this.getSession())) return null;
    return redirectTo(validateReturnToParam(query.get("returnTo")) ?? "/");
  }

  async hasScope(scope: string): Promise<boolean> {
    const session = await this.getSession();
    if (!session) return false;
    return !session.scope || isScopeGranted(session.scope, scope);
  }

  /** An account that signed in before this build asked for more scopes has to sign in again. */
  async ensureCurrentScopes(): Promise<void> {
    const session = await this.getSession();
    if (!session?.scope) return;
    const missing = findMissingScopes(session);
    if (missing.length === 0) return;
    console.warn("OAuth scopes are out of date, forcing re-auth:", missing);
    await this.#logoutAnyway();
    await redirectTo(linkToLogin());
  }

  async handleForceLogoutParam(): Promise<void> {
    const address = new URL(window.location.href);
    if (!address.searchParams.has("force-logout")) return;
    // Anybody can have written the link that led here.
    const doSignOut = window.confirm("The address that you opened signs you out. Sign out now?");
    if (doSignOut) await this.#logoutAnyway();
    // Taken out first, or the sign-in screen would send the user back into a sign-out.
    address.searchParams.delete("force-logout");
    window.history.replaceState(null, "", address.href);
    if (doSignOut) await redirectTo(linkToLogin());
  }

  async #logoutAnyway(): Promise<void> {
    for (const step of [() => this.beforeEarlySignOut?.(), () => this.logout()]) {
      try {
        await step();
      } catch (error) {
        console.error(error);
      }
    }
  }
}

/** The host app brings a password session along, and no authorization server can send a browser back into it. */
function isInsideHostApp(): boolean {
  const { protocol, hostname } = window.location;
  return isNative() || protocol === "bluesky:" || hostname === HOST_APP_HOST_NAME;
}

export function createAuth({ identityResolver }: { identityResolver: IdentityResolver }): Auth {
  const Provider = isInsideHostApp() ? BasicAuthProvider : OAuthProvider;
  return new Auth(new Provider({ identityResolver }));
}
