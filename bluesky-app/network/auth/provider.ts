import type { SessionResponse } from "../oauth.ts";

/** A signed-in account, as `Api` and the screens use it. */
export interface AuthSession {
  readonly did: string;
  readonly handle: string | null;
  /** The origin of the account's personal data server. */
  readonly serviceEndpoint: string;
  /** The granted OAuth scopes; a password session has none and may do everything. */
  readonly scope?: string | undefined;
  /** The scopes that the sign-in asked for, where that is known. */
  readonly requestedScope?: string | undefined;
  /** Sends one request with the account's credentials. */
  fetch(url: string, options?: RequestInit): Promise<SessionResponse>;
}

export interface AccountEntry {
  did: string;
  handle: string | null;
  pdsUrl: string | null;
  scope?: string | null;
  requestedScope?: string | null;
  /** The account has to sign in again before it can be used. */
  needsReauth: boolean;
}

export interface LoginArgs {
  handle: string;
  /** For OAuth: whom the name stood for when they signed in here. Somebody else may have it by now. */
  did?: string | undefined;
  /** For the password provider. */
  password?: string;
  /** For OAuth: the path to show after signing in. */
  returnTo?: string | null;
  /** Aborted when nobody waits for the sign-in any more: it then changes nothing and leads nowhere. */
  signal?: AbortSignal;
}

/** One way of signing in. What a provider leaves out, it doesn't support. */
export interface AuthProvider {
  getSession(did?: string | null): Promise<AuthSession | null>;
  /** Whether the account is signed in on this device now; another tab may have signed it out. */
  isSignedIn(did: string): boolean;
  /** Whether a page that this tab loads now would be the account's. */
  isCurrent(did: string): boolean;
  login(args: LoginArgs): Promise<AuthSession>;
  logout(did?: string | null): Promise<void>;
  listAccounts?(): Promise<AccountEntry[]>;
  supportsMultipleAccounts?(): boolean;
  switchToAccount?(did: string): Promise<void>;
  removeAccount?(did: string): Promise<void>;
}
