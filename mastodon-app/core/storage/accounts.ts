import type { mastodon } from "masto";
import { isRecord } from "../util/isRecord.ts";
import { isTakenAway } from "../util/isTakenAway.ts";
import type { CredentialApplication } from "./credentialApplications.ts";
import { local, session } from "./keyValueStorage.ts";
import { writeTabCopy } from "./writeTabCopy.ts";

/** An account that has been signed in on this device. Its `id` counts only together with its server. */
export interface AccountRecord {
  info: mastodon.v1.AccountCredentials;
  /** The server's name in small letters. */
  instanceURL: string;
  /** Absent once the account has logged out. */
  accessToken?: string;
  vapidKey?: string;
  /** As what the client was known when it got the token; only as that can it end it. */
  application?: Pick<CredentialApplication, "client_id" | "client_secret">;
  createdAt: number;
  updatedAt?: number;
  lastAccessedAt?: number;
}

const ACCESS_NOTE_AGE_MS = 300_000;
/** From the press on a link to the new tab */
const OPENING_MS = 10_000;
/** The same, when the press opens the browser's menu: somebody may look at that for a while. */
const CHOOSING_MS = 120_000;

/** The account that this page speaks for, as last seen. It stays the same until the page is loaded again. */
let pageAccount: AccountRecord | undefined;

export function getAccounts(): AccountRecord[] {
  const accounts = local.getJSON("accounts");
  return Array.isArray(accounts) ? accounts.filter(isAccountRecord) : [];
}

/**
 * Changes the newest list of accounts; tabs take turns. Wait for it before you load the page again.
 * @param change gets the list as it is now and gives it as it should be, or the same list to leave it.
 */
export async function saveAccounts(change: (accounts: AccountRecord[]) => AccountRecord[]): Promise<void> {
  let isDone = false;
  const write = () => {
    const accounts = getAccounts();
    const changed = change(accounts);
    if (changed !== accounts) local.setJSON("accounts", changed);
    isDone = true;
  };
  // Plain http has no locks; the page then goes on without.
  if (!globalThis.navigator?.locks) return write();
  while (!isDone) {
    await navigator.locks.request("accounts", write).catch(async (error: unknown) => {
      if (!(await isTakenAway(error))) throw error;
    });
  }
}

/**
 * The record with this id, on this server if one is named, else preferably on the current account's. Without an id
 * the first one.
 */
export function getAccount(id?: string | null, instance?: string | null): AccountRecord | null {
  const account = id ? findAccount(getAccounts(), id, instance) : getAccounts()[0];
  if (account) noteAccess(account);
  return account ?? null;
}

export function getAccountByAccessToken(token: string | undefined): AccountRecord | undefined {
  return token ? getAccounts().find(({ accessToken }) => accessToken === token) : undefined;
}

export function getAccountByInstance(domain: string): AccountRecord | undefined {
  return getAccounts().find(({ instanceURL }) => instanceURL === domain);
}

export function hasAccountInInstance(domain: string): boolean {
  return getAccountByInstance(domain) !== undefined;
}

/** Keeps an account that has signed in. */
export function saveAccount(account: AccountRecord): Promise<void> {
  const { info, instanceURL, accessToken, vapidKey, application } = account;
  return saveAccounts((accounts) =>
    accounts.some((known) => isSameAccount(known, account))
      ? accounts.map((known) =>
          isSameAccount(known, account)
            ? { ...known, info, instanceURL, accessToken, vapidKey, application, updatedAt: Date.now() }
            : known,
        )
      : [...accounts, account],
  );
}

/** Takes over the name and picture that the user's own profile has by now. */
export function updateAccount(
  info: Pick<mastodon.v1.Account, "id" | "displayName" | "avatar">,
): Promise<void> {
  return saveAccounts((accounts) => {
    const known = findAccount(accounts, info.id);
    if (!known || (known.info.displayName === info.displayName && known.info.avatar === info.avatar)) {
      return accounts;
    }
    return accounts.map((one) => (one === known ? { ...one, info: { ...one.info, ...info } } : one));
  });
}

/**
 * The account in use. Once the page has one it keeps it: when another tab has removed it or logged it out, its record
 * comes without a token.
 */
export function getCurrentAccount(): AccountRecord | null {
  if (!pageAccount) {
    const { id, instance } = readCurrentName();
    return (id && getAccount(id, instance)) || getAccount();
  }
  const { info, instanceURL } = pageAccount;
  pageAccount = getAccount(info.id, instanceURL) ?? { ...pageAccount, accessToken: undefined };
  return pageAccount;
}

/** From here on the page speaks for the account that is current now, until it is loaded again. */
export function keepPageAccount(): void {
  pageAccount ??= getCurrentAccount() ?? undefined;
}

/** Whether the tab, loaded again, would go on as this page does: another page of the tab can have logged in, out or changed the account. */
export function speaksForTab(): boolean {
  if (!pageAccount) return !getAccounts().some(({ accessToken }) => accessToken);
  const { id, instance } = readCurrentName();
  const isChosen = !id || (id === pageAccount.info.id && instance === pageAccount.instanceURL);
  return isChosen && Boolean(getCurrentAccount()?.accessToken);
}

export function getCurrentAccountID(): string | null {
  return pageAccount?.info.id ?? readCurrentName().id;
}

/**
 * Names what is kept for the current account: "id@server". Throws when there is none: who has logged out leaves nothing to the
 * next visitor.
 */
export function getCurrentAccountKey(): string {
  const account = pageAccount ?? getCurrentAccount();
  if (!account || (!pageAccount && !account.accessToken)) throw new Error("No account");
  return `${account.info.id}@${account.instanceURL}`;
}

/** Whether this is the signed-in user. Other servers have accounts with the same id. */
export function isCurrentAccount(id: string, instance: string): boolean {
  const account = pageAccount ?? getCurrentAccount();
  return account?.info.id === id && account.instanceURL === instance.toLowerCase();
}

/** Chooses the account for this tab, from its next load on if it already speaks for one. */
export function setCurrentAccountID(id: string, instance: string): void {
  for (const storage of isStandalone() ? [session, local] : [session]) {
    storage.set("currentAccount", id);
    storage.set("currentAccountInstance", instance);
  }
  copyChoice();
  pageAccount ??= getAccount(id, instance) ?? undefined;
}

/** Leaves the choice of this tab's next account to its next load. */
export function deleteCurrentAccountID(): void {
  for (const storage of isStandalone() ? [session, local] : [session]) {
    storage.del("currentAccount");
    storage.del("currentAccountInstance");
  }
  local.del(CHOICE_COPY + session.get("tab"));
}

/** Beside the copies of what the tab hasn't sent yet, and taken back with them */
export const CHOICE_COPY = "tabCopy account ";

/** Chromium can give a tab that was on other sites an older session storage, and with it a former account. */
export function copyChoice(): void {
  const tab = session.get("tab");
  const choice = ["currentAccount", "currentAccountInstance"].map((key) => [key, session.get(key)]);
  if (tab && session.get("currentAccount")) writeTabCopy(CHOICE_COPY + tab, choice);
}

/** In a tab that the client has opened for an account: "id@server". Anybody can name one in an address. */
export const OPENED_FOR = "openedFor";

/** Remembers for whom a link is pressed: browsers give a tab that they open themselves nothing from this one's storage. */
export function noteLinkAccount(hasMenu: boolean): void {
  const account = pageAccount ?? getCurrentAccount();
  if (!account) return;
  const { info, instanceURL } = account;
  const untilMs = Date.now() + (hasMenu ? CHOOSING_MS : OPENING_MS);
  local.setJSON("linkAccount", { id: info.id, instance: instanceURL, untilMs });
}

interface AccountName {
  id: string | null;
  instance: string | null;
}

function readCurrentName(): AccountName {
  const storage = session.get("currentAccount") || !isStandalone() ? session : local;
  const id = storage.get("currentAccount");
  return id ? { id, instance: storage.get("currentAccountInstance") } : readLinkName();
}

/** Judged by when this page began, so that it stays the same however long the page takes to load. */
function readLinkName(): AccountName {
  const note = local.getJSON("linkAccount", isLinkNote);
  return note && performance.timeOrigin < note.untilMs ? note : { id: null, instance: null };
}

const isLinkNote = (value: unknown): value is AccountName & { untilMs: number } =>
  isRecord(value) &&
  typeof value.id === "string" &&
  typeof value.instance === "string" &&
  typeof value.untilMs === "number";

/** An installed app opens again with the account that it was closed with. */
export function isStandalone(): boolean {
  return globalThis.matchMedia?.("(display-mode: standalone)").matches ?? false;
}

function findAccount(
  accounts: AccountRecord[],
  id: string,
  instance?: string | null,
): AccountRecord | undefined {
  const sameId = accounts.filter(({ info }) => info.id === id);
  if (instance) return sameId.find(({ instanceURL }) => instanceURL === instance);
  const current = pageAccount?.instanceURL ?? readCurrentName().instance;
  return sameId.find(({ instanceURL }) => instanceURL === current) ?? sameId[0];
}

function isSameAccount(a: AccountRecord, b: AccountRecord): boolean {
  return a.info.id === b.info.id && a.instanceURL === b.instanceURL;
}

function noteAccess(account: AccountRecord): void {
  const now = Date.now();
  const isNoted = ({ lastAccessedAt }: AccountRecord) => now - (lastAccessedAt ?? 0) <= ACCESS_NOTE_AGE_MS;
  if (isNoted(account)) return;
  void saveAccounts((accounts) =>
    accounts.some((known) => isSameAccount(known, account) && !isNoted(known))
      ? accounts.map((known) => (isSameAccount(known, account) ? { ...known, lastAccessedAt: now } : known))
      : accounts,
  );
}

function isAccountRecord(value: unknown): value is AccountRecord {
  return (
    isRecord(value) &&
    isRecord(value.info) &&
    typeof value.info.id === "string" &&
    typeof value.instanceURL === "string"
  );
}
