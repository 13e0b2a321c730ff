import { type AccountRecord, getAccounts } from "../storage/accounts.ts";
import { attempt } from "../util/attempt.ts";
import { isRecord } from "../util/isRecord.ts";
import { wait } from "../util/wait.ts";

const CHECK_INTERVAL_MS = 500;
const LONGEST_ANSWER_MS = 1500;

/** Null when the platform refuses to open a window. */
export function openAuthPopup(address: string): Window | null {
  const width = Math.min(500, Math.floor(screen.width * 0.9));
  const height = Math.min(600, Math.floor(screen.height * 0.8));
  const popup = attempt(() => window.open(address, "auth-popup", `popup,width=${width},height=${height}`));
  const isOpen = attempt(() => popup?.closed === false);
  return isOpen ? popup : null;
}

export function closeAuthPopup(popup: Window | null | undefined): void {
  attempt(() => {
    if (popup && !popup.closed) popup.close();
  });
}

/** Waits for the code that the pop-up brings back, or for its end. Gives a function that stops waiting. */
export function watchAuthPopup(
  popup: Window | null,
  onCode: (code: string) => void,
  onError: (error: Error) => void,
): () => void {
  let isFinished = false;
  const stop = () => {
    isFinished = true;
    removeEventListener("message", receive);
    clearInterval(timer);
    closeAuthPopup(popup);
  };
  const receive = ({ origin, data }: MessageEvent<unknown>) => {
    if (origin !== location.origin || !isRecord(data) || data.type !== "oauth-callback" || isFinished) return;
    const signsInItself = popup?.closed === false && attempt(() => popup.opener) === null;
    if (signsInItself) return;
    stop();
    if (typeof data.code === "string" && data.code) onCode(data.code);
    else onError(new Error("No authorization code received"));
  };
  const timer = setInterval(() => {
    if (isFinished || (popup && !popup.closed)) return;
    stop();
    onError(new Error("Popup was closed before authentication completed"));
  }, CHECK_INTERVAL_MS);
  addEventListener("message", receive);
  return stop;
}

/**
 * Tells of an account that another window signs in. Some servers cut their pop-up off from the page that opened it: it
 * looks closed from here, and then signs in by itself. Gives a function that ends it.
 */
export function watchOtherSignIns(onSignIn: (account: AccountRecord) => void): () => void {
  const known = new Set(getAccounts().map(({ accessToken }) => accessToken));
  const look = () => {
    const account = getAccounts().find(({ accessToken }) => accessToken && !known.has(accessToken));
    if (!account) return;
    stop();
    onSignIn(account);
  };
  const stop = () => removeEventListener("storage", look);
  addEventListener("storage", look);
  return stop;
}

/**
 * In a pop-up that comes back from a server: hands the code, or the refusal, to the page that opened it, which closes
 * the pop-up. False when this window has to go on by itself: it is no pop-up, or a phone has ended that page meanwhile.
 */
export async function returnToOpener(code: string | null): Promise<boolean> {
  const { opener } = window;
  if (!opener || attempt(() => opener.closed) !== false) return false;
  attempt(() => opener.postMessage({ type: "oauth-callback", ...(code && { code }) }, location.origin));
  await wait(LONGEST_ANSWER_MS);
  if (window.closed) return true;
  // Tells an opener that wakes up late that the code is spent.
  attempt(() => (window.opener = null));
  return false;
}
