import { html } from "lit-html";
import { getSignInName } from "../core/dataHelpers.ts";
import { linkToLogin } from "../core/navigation.ts";
import { showToast } from "../core/page/toasts.ts";
import { leaveTo } from "../core/pageLife/leavePage.ts";
import type { Profile } from "../core/wire.ts";
import { type AccountEntry, type Auth, getLoginErrorAdvice, getLoginErrorMessage } from "../network/auth.ts";

/** Long enough for a message with advice. */
const ADVICE_TOAST_MS = 7000;

/** What the page is about to be left for. */
export type PendingAccountAction = { type: "switch"; did: string } | { type: "add" };

function showLoginError(error: unknown): void {
  const message = getLoginErrorMessage(error);
  const advice = getLoginErrorAdvice(error);
  if (!advice) {
    showToast(message, { style: "error" });
    return;
  }
  showToast(html`<div><strong>${message}</strong><br />${advice}</div>`, {
    style: "error",
    timeout: ADVICE_TOAST_MS,
  });
}

/**
 * Goes on as another account of this device, which may have to sign in again first. Completes only when that
 * failed; the user is told so, unless the wish is gone.
 */
export async function goOnAs(
  account: AccountEntry,
  { auth, profile, isWanted }: { auth: Auth; profile: Profile | undefined; isWanted: () => boolean },
): Promise<void> {
  const { did, needsReauth } = account;
  try {
    if (needsReauth) {
      const { pathname, search } = window.location;
      await auth.login({ handle: getSignInName(account, profile), did, returnTo: pathname + search });
    } else {
      await auth.switchAccount(did);
    }
  } catch (error) {
    if (!isWanted()) return;
    if (needsReauth) showLoginError(error);
    else {
      console.error("Failed to switch account", error);
      showToast("Failed to switch account", { style: "error" });
    }
  }
}

/** Opens the sign-in screen for one more account. */
export const addAccount = (): Promise<never> => leaveTo(linkToLogin({ query: { addAccount: 1 } }));
