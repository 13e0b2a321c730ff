/** Where a tab keeps whose it is. */
export const CURRENT_DID_KEY = "oauth_current_did";
/** Where it keeps its own name, by which its copies are found. */
const NAME_KEY = "tab";
const COPIES = "tab-copy/";
export const MAX_COPY_AGE_MS = 28 * 24 * 60 * 60 * 1000;

export const getUnsentPrefix = (did: string): string => `unsent/${did}/`;
const getCopyKey = (did: string) => `${COPIES}${did}/${sessionStorage.getItem(NAME_KEY)}`;
const createName = () => Math.random().toString(36).slice(2);

/** The tab's name and account, for each entry of its history. */
export const describeTab = (): string =>
  `${sessionStorage.getItem(NAME_KEY)} ${sessionStorage.getItem(CURRENT_DID_KEY) ?? ""}`;

const nameEntry = () => window.history.replaceState({ ...window.history.state, tab: describeTab() }, "");

/** For whatever has changed something that the account has not sent yet. */
export function copyTab(did: string): void {
  const unsent = Object.entries(sessionStorage).filter(([key]) => key.startsWith(getUnsentPrefix(did)));
  if (unsent.length === 0) localStorage.removeItem(getCopyKey(did));
  else localStorage.setItem(getCopyKey(did), JSON.stringify({ copiedAtMs: Date.now(), unsent }));
}

/** Those of all tabs, also of tabs that are open. */
export function dropCopiesOf(did: string): void {
  for (const key of Object.keys(localStorage))
    if (key.startsWith(`${COPIES}${did}/`)) localStorage.removeItem(key);
}

/**
 * A duplicated tab has its original's name. The first of the two to hear that its copy is no longer its own takes another
 * name. Where the account has signed out the copy is to stay away.
 */
export function keepTabApart(did: string, isSignedIn: () => boolean): void {
  window.addEventListener("storage", ({ key }) => {
    if (key !== getCopyKey(did) || !isSignedIn()) return;
    sessionStorage.setItem(NAME_KEY, createName());
    nameEntry();
    copyTab(did);
  });
}

/**
 * Belongs at the very start of a page. Android ends whole browsers in the background: they open their tabs again with the
 * history, but without the session storage. `description` is what `describeTab` gave there.
 */
export function takeUpTab(description: string | undefined = window.history.state?.tab): void {
  // Chromium draws pages that somebody is about to ask for, and forgets their session storage when it shows them.
  const onShown = () => {
    takeUpTab();
    nameEntry();
  };
  globalThis.document?.addEventListener("prerenderingchange", onShown, { once: true });
  if (sessionStorage.getItem(NAME_KEY) !== null) return;
  try {
    const [name, did] = String(description ?? "").split(" ");
    sessionStorage.setItem(NAME_KEY, name || createName());
    if (did) sessionStorage.setItem(CURRENT_DID_KEY, did);
    for (const key of Object.keys(localStorage)) {
      if (!key.startsWith(COPIES)) continue;
      const { copiedAtMs, unsent } = JSON.parse(localStorage.getItem(key) ?? "{}");
      if (Date.now() - copiedAtMs > MAX_COPY_AGE_MS) localStorage.removeItem(key);
      else if (key.endsWith(`/${name}`))
        for (const [item, text] of unsent) sessionStorage.setItem(item, text);
    }
  } catch (error) {
    console.warn("What this tab held could not be brought back", error);
  }
}
