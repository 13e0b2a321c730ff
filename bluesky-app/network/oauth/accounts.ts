import { CURRENT_DID_KEY, setTabAccount } from "../../core/pageLife/tabCopy.ts";

const ACCOUNTS_KEY = "oauth_accounts";
const LEGACY_SESSION_KEY = "oauth_session";
const OPENER_KEY = "oauth_opener";
/** From the press on a link, or on the browser's menu for it, to the new tab. */
const OPENER_AGE_MS = 10_000;

/** An account that has signed in on this device, in the order in which they first did. */
export interface StoredAccount {
  did: string;
  handle: string | null;
  pdsUrl: string | null;
}

export function getSessionKey(did: string): string {
  return `oauth_session:${did}`;
}

export function readAccounts(): StoredAccount[] {
  try {
    const accounts: unknown = JSON.parse(localStorage.getItem(ACCOUNTS_KEY) ?? "[]");
    return Array.isArray(accounts) ? accounts : [];
  } catch {
    return [];
  }
}

function writeAccounts(accounts: StoredAccount[]): void {
  if (accounts.length > 0) localStorage.setItem(ACCOUNTS_KEY, JSON.stringify(accounts));
  else localStorage.removeItem(ACCOUNTS_KEY);
}

/** Adds the account; one that is listed already keeps its place and every member that `account` does not name. */
export function saveAccount(account: Pick<StoredAccount, "did"> & Partial<StoredAccount>): void {
  const accounts = readAccounts();
  const index = accounts.findIndex(({ did }) => did === account.did);
  const merged = { handle: null, pdsUrl: null, ...accounts[index], ...account };
  writeAccounts(index === -1 ? [...accounts, merged] : accounts.with(index, merged));
}

/** This tab's account. Once that has signed out, or in a new tab, it is the one that any tab has chosen last. */
export function getCurrentDid(): string | null {
  const did = sessionStorage.getItem(CURRENT_DID_KEY);
  const isSignedIn = did !== null && localStorage.getItem(getSessionKey(did)) !== null;
  return isSignedIn ? did : localStorage.getItem(CURRENT_DID_KEY);
}

/** For this tab, and for those that are opened from now on. */
export function setCurrentDid(did: string): void {
  localStorage.removeItem(OPENER_KEY);
  localStorage.setItem(CURRENT_DID_KEY, did);
  setTabAccount(did);
}

/** For a tab that is being opened from this one: browsers give it nothing of the session storage. */
export function noteOpener(did: string): void {
  localStorage.setItem(OPENER_KEY, `${Date.now()} ${did}`);
}

/** Judged by when this page began, so that it makes no difference how long the page takes to load. */
function readOpener(): string | null {
  const [atMs, did = ""] = (localStorage.getItem(OPENER_KEY) ?? "").split(" ");
  const isFresh = performance.timeOrigin - Number(atMs) < OPENER_AGE_MS;
  return isFresh && localStorage.getItem(getSessionKey(did)) !== null ? did : null;
}

/**
 * From now on a reload leaves the tab with its account, whatever another tab chooses. A new tab that was opened from a
 * page goes on as that page's account.
 */
export function keepCurrentDid(): void {
  const isNewTab = sessionStorage.getItem(CURRENT_DID_KEY) === null;
  const did = (isNewTab ? readOpener() : null) ?? getCurrentDid();
  if (did) setTabAccount(did);
}

/** Forgets the account; when it was the one chosen last, the first that remains takes its place. */
export function forgetAccount(did: string): void {
  const remaining = readAccounts().filter((account) => account.did !== did);
  writeAccounts(remaining);
  if (localStorage.getItem(CURRENT_DID_KEY) !== did) return;
  if (remaining[0]) localStorage.setItem(CURRENT_DID_KEY, remaining[0].did);
  else localStorage.removeItem(CURRENT_DID_KEY);
}

/** Older versions kept one session, without a list of accounts. */
export function migrateLegacySession(): void {
  const stored = localStorage.getItem(LEGACY_SESSION_KEY);
  if (stored === null) return;
  if (localStorage.getItem(ACCOUNTS_KEY) === null) {
    const { did, serviceEndpoint } = readLegacySession(stored);
    if (did) {
      localStorage.setItem(getSessionKey(did), stored);
      writeAccounts([{ did, handle: null, pdsUrl: serviceEndpoint ?? null }]);
      setCurrentDid(did);
    }
  }
  localStorage.removeItem(LEGACY_SESSION_KEY);
}

function readLegacySession(stored: string): { did?: string; serviceEndpoint?: string } {
  try {
    return JSON.parse(stored) ?? {};
  } catch {
    return {};
  }
}
