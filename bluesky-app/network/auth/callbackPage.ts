import { LOCAL_DEVELOPMENT_URL } from "../../core/config.ts";
import { readEnv } from "../../core/env.ts";
import { validateReturnToParam } from "../../core/navigation.ts";
import { isDev, takeUpTab, withTimeout } from "../../core/utils.ts";
import { type Auth, OAuthProvider } from "../auth.ts";
import { type InFlightRecord, readInFlightRecord } from "../oauth.ts";
import {
  isStorageFull,
  keepSignInFailure,
  SIGN_IN_FAILED_MESSAGE,
  STORAGE_FULL_MESSAGE,
} from "./signInFailure.ts";

const COMPLETION_TIMEOUT_MS = 30_000;

interface SignInState {
  requestId?: unknown;
  /** The sign-in began on the local development host. */
  loopback?: unknown;
  returnTo?: unknown;
}

function parseState(state: string): SignInState | null {
  try {
    const parsed: unknown = JSON.parse(decodeURIComponent(state));
    return typeof parsed === "object" ? parsed : null;
  } catch {
    return null;
  }
}

/** Anybody can link to this page; the server's words are heard only about a sign-in that began here. */
function findBeginning(signIn: SignInState | null): InFlightRecord | null {
  return typeof signIn?.requestId === "string" ? readInFlightRecord(signIn.requestId) : null;
}

function linkToLoginWithError(message: string, returnTo: string | null): string {
  keepSignInFailure(message);
  const query = new URLSearchParams({ error_message: message });
  if (returnTo) query.set("returnTo", returnTo);
  return `/login?${query}`;
}

/** Completes the sign-in that the authorization server reports, and gives the address to go on to. */
export async function completeSignIn(auth: Auth): Promise<string> {
  const { provider } = auth;
  if (!(provider instanceof OAuthProvider)) {
    throw new Error("callback.html requires an OAuth provider on auth");
  }
  const { href, pathname, search } = window.location;
  // This entry stays in the history, and the code must not.
  window.history.replaceState(null, "", pathname);

  const query = new URLSearchParams(search);
  const state = query.get("state");
  const signIn = state ? parseState(state) : null;
  const returnTo = validateReturnToParam(signIn?.returnTo) ?? null;
  const beginning = findBeginning(signIn);
  if (beginning) takeUpTab(beginning.tab);

  const error = query.get("error");
  if (error !== null) {
    const words = `Login failed: ${query.get("error_description") || error}`;
    return linkToLoginWithError(beginning ? words : SIGN_IN_FAILED_MESSAGE, returnTo);
  }
  if (!query.get("code") || !state || !query.get("iss")) return "/";
  if (signIn?.loopback === true && readEnv().environment === "development" && !isDev()) {
    return `${LOCAL_DEVELOPMENT_URL}/callback.html${search}`;
  }
  try {
    await withTimeout(() => provider.handleOauthCallback(href), COMPLETION_TIMEOUT_MS);
    return returnTo ?? "/";
  } catch (failure) {
    console.error("error", failure);
    const message = isStorageFull(failure) ? STORAGE_FULL_MESSAGE : SIGN_IN_FAILED_MESSAGE;
    return linkToLoginWithError(message, returnTo);
  }
}
