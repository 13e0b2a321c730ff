import { clientApi } from "../api/clients.ts";
import { supportsFeature } from "../api/features.ts";
import { forgetAnswers } from "../api/forgetAnswers.ts";
import { getReason } from "../api/getReason.ts";
import { initInstance, initPreferences } from "../api/initClients.ts";
import { hasInstance } from "../api/instance.ts";
import { t } from "../i18n/t.ts";
import { deleteVerifier, takeBeginning } from "../login/verifier.ts";
import { isColumnMode } from "../shell/shortcuts/viewMode.ts";
import { loadAccountSettings } from "../state/settings.ts";
import { states } from "../state/states.ts";
import {
  type AccountRecord,
  getAccount,
  getAccounts,
  getCurrentAccount,
  getCurrentAccountKey,
  OPENED_FOR,
  setCurrentAccountID,
} from "../storage/accounts.ts";
import { hasPreferences } from "../storage/preferences.ts";
import { store } from "../storage/store.ts";
import { nameEntry } from "../storage/tabCopy.ts";
import { attempt } from "../util/attempt.ts";
import { afterFirstPosts } from "../util/firstPosts.ts";
import { wait } from "../util/wait.ts";
import { askForHomePage } from "./earlyHomePage.ts";
import { settle } from "./settle.ts";

const OUTLINE_DELAY_MS = 300;
const HOME_ADDRESS = /^(#\/?)?$/;

export interface Session {
  isLoggedIn: boolean;
  /** The page that asked for the sign-in. */
  redirect?: string;
}

/** Takes the query out of the address, which the browser keeps. */
function dropQuery(): void {
  history.replaceState(history.state, "", (location.pathname || "/") + location.hash);
}

/** The account that the address names, else the last one of this tab; else whichever is signed in. */
async function findAccount(): Promise<AccountRecord | undefined> {
  const query = new URLSearchParams(location.search);
  const [id, instance] = [query.get("account"), query.get("instance")];
  // An address from elsewhere must not decide whom the user speaks for.
  const named = id && store.session.get(OPENED_FOR) === `${id}@${instance}` ? getAccount(id, instance) : null;
  store.session.del(OPENED_FOR);
  if (named) {
    dropQuery();
    await forgetAnswers();
  }
  const wanted = named ?? getCurrentAccount();
  return wanted?.accessToken ? wanted : getAccounts().find(({ accessToken }) => accessToken);
}

/** A desk of columns may do without it, and some servers want to be asked in another way. */
const hasHomeTimeline = () =>
  !isColumnMode(states.settings) && !supportsFeature("@pixelfed/home-include-reblogs");

async function restore(): Promise<Session> {
  const account = await findAccount();
  if (!account) return { isLoggedIn: false };
  setCurrentAccountID(account.info.id, account.instanceURL);
  const { client, instance } = clientApi({ account });
  loadAccountSettings();
  const isKnown = hasPreferences() && hasInstance(instance);
  const homePage = hasHomeTimeline() ? askForHomePage(client) : undefined;
  const refresh = Promise.allSettled([
    initPreferences(client),
    initInstance(client, instance, afterFirstPosts()),
  ]);
  if (!isKnown) await settle([refresh]);
  // Posts that are nearly there show in the first frame, in place of their outlines.
  if (homePage && HOME_ADDRESS.test(location.hash)) await Promise.race([homePage, wait(OUTLINE_DELAY_MS)]);
  return { isLoggedIn: true };
}

/** What the address brings back from a sign-in on a server: a code, a refusal, or nothing. */
export function readReturn(): { code: string | null; isRefused: boolean } {
  const query = new URLSearchParams(location.search);
  return { code: query.get("code"), isRefused: query.has("error") };
}

/** Tells windows opened from this one whom it speaks for, and the tab itself when it opens again. */
export function nameAccount(): void {
  globalThis.__ACCOUNT__ = attempt(getCurrentAccountKey);
  nameEntry();
}

/** Completes a sign-in that the browser comes back from, or restores the account that was used last. */
export async function openSession(): Promise<Session> {
  const { code, isRefused } = readReturn();
  if (code || isRefused) {
    dropQuery();
    try {
      const isAwaited = takeBeginning();
      if (!code) throw new Error("The server refused the sign-in");
      if (!isAwaited) throw new Error("Nobody has begun this sign-in");
      const { completeSignIn } = await import("./completeSignIn.ts");
      return await completeSignIn(code);
    } catch (error) {
      console.error("[login]", error);
      alert(getReason(error) ?? t("Failed to log in. Please try again or try another server."));
    } finally {
      forgetSecrets();
    }
  }
  void afterFirstPosts().then(forgetSecrets);
  return restore();
}

/** Other tabs may be in the middle of a sign-in: the secret that they all share stays while this tab has none. */
function forgetSecrets(): void {
  for (const key of ["clientID", "clientSecret"]) store.sessionCookie.del(key);
  if (store.session.get("codeVerifier")) deleteVerifier();
}
