// A tab can come back without its session storage (phones), or with an older one that may name another account (Chromium). So
// local storage has copies by the tab's name, of unsent texts and of the account, written as a page begins and at each change.
// A duplicated tab begins with its original's name: the original hears of its copy, answers with its own, and the duplicate
// takes another name.

/** Where a tab keeps whose it is. */
export const CURRENT_DID_KEY = "oauth_current_did";
/** Where it keeps its own name, by which its copies are found. */
const NAME_KEY = "tab";
const COPIES = "tab-copy/";
/** In place of a DID, for the copy that says whose tab it is. */
const ACCOUNT = "account";
/** When the newest copy was made of what the tab holds. One that is newer was made by a later page of the tab. */
const COPIED_AT_KEY = "tab-copied-at";
export const MAX_COPY_AGE_MS = 28 * 24 * 60 * 60 * 1000;

export const getUnsentPrefix = (did: string): string => `unsent/${did}/`;
const getCopyKey = (owner: string) => `${COPIES}${owner}/${sessionStorage.getItem(NAME_KEY)}`;
const readCopiedAtMs = () => Number(sessionStorage.getItem(COPIED_AT_KEY));
const createName = () => Math.random().toString(36).slice(2);

/** The tab's name and account, for each entry of its history. */
export const describeTab = (): string =>
  `${sessionStorage.getItem(NAME_KEY)} ${sessionStorage.getItem(CURRENT_DID_KEY) ?? ""}`;

const nameEntry = () => window.history.replaceState({ ...window.history.state, tab: describeTab() }, "");

function writeCopy(owner: string, unsent: [string, string][]): void {
  const copiedAtMs = Math.max(Date.now(), readCopiedAtMs() + 1);
  sessionStorage.setItem(COPIED_AT_KEY, String(copiedAtMs));
  // Where there is no room for the new one, the old one would come back.
  localStorage.removeItem(getCopyKey(owner));
  const copy = { copiedAtMs, beganMs: performance.timeOrigin, unsent };
  localStorage.setItem(getCopyKey(owner), JSON.stringify(copy));
}

/** For whatever has changed something that the account has not sent yet. */
export function copyTab(did: string): void {
  const unsent = Object.entries(sessionStorage).filter(([key]) => key.startsWith(getUnsentPrefix(did)));
  // An empty copy stays: it tells that what an older session storage holds has been sent.
  if (unsent.length > 0 || localStorage.getItem(getCopyKey(did)) !== null) writeCopy(did, unsent);
}

function copyAccount(): void {
  if (sessionStorage.getItem(NAME_KEY) === null) return;
  // None where the host app has signed in. Duplicates are told by this copy there, too.
  const did = sessionStorage.getItem(CURRENT_DID_KEY);
  try {
    writeCopy(ACCOUNT, did === null ? [] : [[CURRENT_DID_KEY, did]]);
  } catch (error) {
    console.warn("Whose tab this is could not be kept for when it comes back", error);
  }
}

export function setTabAccount(did: string): void {
  sessionStorage.setItem(CURRENT_DID_KEY, did);
  copyAccount();
}

/** Those of all tabs, also of tabs that are open. */
export function dropCopiesOf(did: string): void {
  for (const key of Object.keys(localStorage))
    if (key.startsWith(`${COPIES}${did}/`)) localStorage.removeItem(key);
}

/**
 * A duplicated tab has its original's name, and each page writes down its account here. The original answers with
 * its own, and the duplicate takes another name: only the original can get an older session storage with this one. Where the
 * account has signed out the copy is to stay away.
 */
export function keepTabApart(did: string, isSignedIn: () => boolean): void {
  window.addEventListener("storage", ({ key, newValue }) => {
    if (newValue === null || key !== getCopyKey(ACCOUNT)) return;
    const { copiedAtMs, beganMs } = JSON.parse(newValue);
    // What other pages of this tab have written is heard once Back brings this one again.
    if (copiedAtMs <= readCopiedAtMs()) return;
    // The answer has to be newer, also by a clock that stands still for a while.
    sessionStorage.setItem(COPIED_AT_KEY, String(copiedAtMs));
    if (beganMs <= performance.timeOrigin) {
      sessionStorage.setItem(NAME_KEY, createName());
      nameEntry();
      if (isSignedIn()) copyTab(did);
    }
    copyAccount();
  });
  // Now that an answer would be heard.
  copyAccount();
}

/** Chromium draws pages that somebody is about to ask for, and forgets their session storage when it shows them. */
function takeUpWhenShown(): void {
  takeUpTab();
  nameEntry();
}

/** Back brings a page again with the session storage that it was left with, however much later pages have changed. */
function takeUpAgain({ persisted }: PageTransitionEvent): void {
  if (persisted) takeUpTab();
}

/**
 * Belongs at the very start of a page. Android ends whole browsers in the background: they open their tabs again with the
 * history, but without the session storage. `description` is what `describeTab` gave there. Chromium can give a tab that
 * was on other sites a session storage of some time before.
 */
export function takeUpTab(description: string | undefined = window.history.state?.tab): void {
  globalThis.document?.addEventListener("prerenderingchange", takeUpWhenShown, { once: true });
  globalThis.window?.addEventListener?.("pageshow", takeUpAgain);
  try {
    const known = sessionStorage.getItem(NAME_KEY);
    const [name = "", did] = known === null ? String(description ?? "").split(" ") : [known];
    if (known === null) sessionStorage.setItem(NAME_KEY, name || createName());
    if (did) sessionStorage.setItem(CURRENT_DID_KEY, did);
    const knownAtMs = readCopiedAtMs();
    for (const key of Object.keys(localStorage)) {
      if (!key.startsWith(COPIES)) continue;
      const copy = JSON.parse(localStorage.getItem(key) ?? "{}");
      if (Date.now() - copy.copiedAtMs > MAX_COPY_AGE_MS) localStorage.removeItem(key);
      else if (key.endsWith(`/${name}`) && copy.copiedAtMs > knownAtMs)
        takeBack(key.slice(COPIES.length, -name.length - 1), copy);
    }
  } catch (error) {
    console.warn("What this tab held could not be brought back", error);
  }
}

function takeBack(
  owner: string,
  { copiedAtMs, unsent }: { copiedAtMs: number; unsent: [string, string][] },
): void {
  for (const item of Object.keys(sessionStorage))
    if (item.startsWith(getUnsentPrefix(owner))) sessionStorage.removeItem(item);
  for (const [item, text] of unsent) sessionStorage.setItem(item, text);
  sessionStorage.setItem(COPIED_AT_KEY, String(Math.max(copiedAtMs, readCopiedAtMs())));
}
