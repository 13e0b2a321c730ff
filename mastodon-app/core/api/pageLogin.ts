import { MastoHttpError } from "masto";
import { getCurrentAccount } from "../storage/accounts.ts";
import { attempt } from "../util/attempt.ts";
import { serverURL } from "../util/serverURL.ts";
import { createRestClient } from "./restClient.ts";

/** Thrown in place of a request for the page's account once that has no right to speak any more. */
export class LoginRequiredError extends Error {
  override name = "LoginRequiredError";
}

/** Tokens that their server no longer accepts. */
const refusedTokens = new Set<string>();
export const isRefused = (token: string | undefined) => token !== undefined && refusedTokens.has(token);

const checks = new Map<string, Promise<void>>();
const listeners = new Set<(isRequired: boolean) => void>();
/** Undefined until the page has spoken for an account. */
let isRequired: boolean | undefined;

/**
 * The newest token of the page's account. When it has been logged out or removed, here or elsewhere, nothing more is
 * sent for it until somebody has signed it in again in any tab.
 */
export function getPageToken(): string {
  const token = getCurrentAccount()?.accessToken;
  const isLost = !token || isRefused(token);
  if (isLost !== (isRequired ?? false)) for (const listener of listeners) listener(isLost);
  isRequired = isLost;
  if (isLost) throw new LoginRequiredError("Login required.");
  return token;
}

globalThis.addEventListener?.("storage", ({ key }) => {
  const isAboutAccounts = key === "accounts" || key === null;
  if (isAboutAccounts && isRequired !== undefined) attempt(getPageToken);
});

/** Tells whenever the page's account needs a new login, and when it has one. Gives a function that ends it. */
export function watchPageLogin(listener: (isRequired: boolean) => void): () => void {
  listeners.add(listener);
  if (isRequired) listener(true);
  return () => listeners.delete(listener);
}

/** Asks the server once more whether it really refuses a token: one path may want more than the token allows. */
export function confirmRefusal(token: string, instance: string): Promise<void> {
  const check = checks.get(token) ?? checkToken(token, instance).finally(() => checks.delete(token));
  checks.set(token, check);
  return check;
}

async function checkToken(token: string, instance: string): Promise<void> {
  const masto = createRestClient(serverURL(instance), { getToken: () => token });
  try {
    await masto.v1.accounts.verifyCredentials();
  } catch (error) {
    if (!(error instanceof MastoHttpError && error.statusCode === 401)) return;
    refusedTokens.add(token);
  }
}
