import { npubEncode } from "nostr-tools/nip19";
import { lookupMessage } from "../../i18n/lookupMessage.ts";
import type { Logins } from "../../providers/contexts/NostrContext.ts";
import { formatNpub } from "../../services/events/userIds.ts";
import { untilNobodyTypes } from "../../services/util/confirmLate.ts";
import { NsecSigner } from "../signers/NsecSigner.ts";

const FRAGMENT = "#nostr-login";

let getViewedPageState: () => unknown = () => null;

/** Hands in what the history entry of the page on view carries. */
export function provideViewedPageState(getState: () => unknown): void {
  getViewedPageState = getState;
}

/** The login that nobody has handled yet. */
let waitingLogin: string | undefined;
let handleLogin: ((login: string) => void) | undefined;
let isWatched = false;

/** What the address asks to log in with. It may be a private key, so it goes from the address and the history at once. */
function takeLogin(pageState: unknown): string | undefined {
  const { href, hash } = location;
  if (!hash.startsWith(FRAGMENT)) return undefined;
  history.replaceState(pageState, "", href.slice(0, href.indexOf("#")));
  return hash.slice(FRAGMENT.length + 1);
}

function handleChange(event: Event): void {
  const login = takeLogin(getViewedPageState());
  if (login === undefined) return;
  // For the rest of the client nothing has changed.
  event.stopImmediatePropagation();
  if (handleLogin) handleLogin(login);
  else waitingLogin = login;
}

/**
 * Keeps logins out of the address from now on. To be called before anything else reads the address or listens to the
 * history; further calls change nothing.
 */
export function watchAddress(): void {
  waitingLogin ??= takeLogin(history.state);
  if (isWatched) return;
  isWatched = true;
  for (const type of ["popstate", "hashchange"]) window.addEventListener(type, handleChange);
}

/** The login with which the client was opened, if there was one. */
export function takeFirstLogin(): string | undefined {
  const login = waitingLogin;
  waitingLogin = undefined;
  return login;
}

/** Calls the handler with each login that comes from now on. Returns what ends that. */
export function listenAddressLogins(handle: (login: string) => void): () => void {
  handleLogin = handle;
  return () => {
    if (handleLogin === handle) handleLogin = undefined;
  };
}

/** Asks before somebody becomes a stranger through a link; without accounts there is nothing to lose. */
async function isWanted(login: string, hasAccounts: boolean): Promise<boolean> {
  if (!hasAccounts) return true;
  // The site that has led here may have had its reader press Enter again and again.
  await untilNobodyTypes();
  const account = login.startsWith("nsec")
    ? `\n${formatNpub(npubEncode(new NsecSigner().login(login)))}`
    : "";
  return window.confirm(lookupMessage("Switch account") + account);
}

/** Until somebody sees a page that was drawn in advance, the browser answers each question by itself, with "no". */
const untilShown = () =>
  new Promise<void>((resolve) => {
    if (!Object(document).prerendering) return resolve();
    document.addEventListener("prerenderingchange", () => resolve(), { once: true });
  });

/** Whether the matter is settled: false when the user refused. What is no login logs nobody in. */
export async function logInByAddress(
  login: string,
  { bunkerLogin, ncryptsecLogin, nsecLogin }: Logins,
  hasAccounts: boolean,
): Promise<boolean> {
  const logIn = [
    { start: "bunker://", run: bunkerLogin },
    { start: "ncryptsec", run: ncryptsecLogin },
    { start: "nsec", run: nsecLogin },
  ].find(({ start }) => login.startsWith(start));
  if (!logIn) return true;
  await untilShown();
  if (!(await isWanted(login, hasAccounts))) return false;
  await logIn.run(login);
  return true;
}
