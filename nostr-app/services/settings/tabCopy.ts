import type { StorageKey } from "../constants/storageKeys.ts";
import { parseJson } from "./formats.ts";
import { readStoredJson } from "./readStoredJson.ts";

// A tab can come back without its session storage (phones), or with an older one that may name another account (Chromium). So
// local storage has copies by the tab's name, of unsent texts and of the account, written as a page begins and at each change.
// A duplicated tab begins with its original's name: the original hears of its copy, answers with its own, and the duplicate
// takes another name.

// Its first part also stands in every page as a text, so that it brings little with it.

/** Under this key session storage has the tab's name, and each entry of its history the name and whose tab it is. */
const NAME = "tab";
const COPY_PREFIX = "tabCopy ";
/** In session storage: when the newest copy was made of what lies there. One that is newer was made by a later page of the tab. */
const KEPT_AT = "tabKeptAtMs";
const ACCOUNT: StorageKey = "currentAccount";
const MAX_AGE_MS = 28 * 24 * 60 * 60_000;

/** What was typed and isn't sent, and whose tab it is, as it lies in session storage. */
type Items = Record<string, string>;

interface TabCopy {
  keptAtMs: number;
  /** When the page began that has written it. */
  beganMs?: number;
  items: Items;
}

const getTabName = (): string | null => sessionStorage.getItem(NAME);
const getKeptAtMs = (): number => Number(sessionStorage.getItem(KEPT_AT));

const findCopies = (): (TabCopy & { key: string })[] =>
  Object.keys(localStorage)
    .filter((key): key is `${typeof COPY_PREFIX}${string}` => key.startsWith(COPY_PREFIX))
    .map((key) => ({ keptAtMs: 0, items: {}, ...Object(readStoredJson(key)), key }));

const createName = () => Math.random().toString(36).slice(2);

/** On a phone an installed client is one window, which begins anew without a history. */
const isOnlyWindow = () => matchMedia("(display-mode: standalone) and (hover: none)").matches;

/** Back brings a page again with the session storage that it was left with, however much later pages have changed. */
const takeUpAgain = ({ persisted }: PageTransitionEvent) => persisted && takeUpTab();

/**
 * Belongs at the very start of a page. Phones end whole browsers in the background: they open their tabs again with the
 * history, but without the session storage. Chromium can give a tab that was on other sites one of some time before.
 */
export function takeUpTab(): void {
  // Chromium draws pages that somebody is about to ask for, and forgets their session storage when it shows them.
  document.addEventListener("prerenderingchange", takeUpTab, { once: true });
  addEventListener("pageshow", takeUpAgain);
  try {
    const known = getTabName();
    const [knownName, account] = known ? [known] : String(history.state?.[NAME] ?? "").split(" ");
    const name = knownName || (isOnlyWindow() ? "only" : createName());
    if (account) sessionStorage.setItem(ACCOUNT, account);
    for (const { key, keptAtMs, items } of findCopies()) {
      if (Date.now() - keptAtMs > MAX_AGE_MS) localStorage.removeItem(key);
      else if (key === COPY_PREFIX + name && keptAtMs > getKeptAtMs()) {
        // What the copy doesn't hold any more has been sent.
        for (const item of Object.keys({ ...sessionStorage })) {
          if (item !== ACCOUNT && !(item in items)) sessionStorage.removeItem(item);
        }
        Object.assign(sessionStorage, items, { [KEPT_AT]: keptAtMs });
      }
    }
    sessionStorage.setItem(NAME, name);
  } catch {
    // Without storage each page begins with nothing.
  }
}

/** For each state that is written into the history: the browser brings it back with the tab. */
export function withTabName<State extends object>(state: State): State {
  try {
    const name = getTabName();
    return name ? { ...state, [NAME]: `${name} ${sessionStorage.getItem(ACCOUNT) ?? ""}` } : state;
  } catch {
    return state;
  }
}

/** For an entry from a time when the tab had another name or account, or none. */
export function nameHistoryEntry(): void {
  const { state } = history;
  if (!state) return;
  const named = withTabName(state);
  if (named[NAME] !== state[NAME]) history.replaceState(named, "");
}

/** Whoever has signed out leaves nothing behind. The name of a text has its writer's key first, if there is a writer. */
function dropSignedOut(items: Items): Items {
  const accounts = readStoredJson("accounts");
  const pubkeys = Array.isArray(accounts) ? accounts.map((account) => Object(account).pubkey) : [];
  return Object.fromEntries(
    Object.entries(items).filter(([key, text]) => {
      const [writer] = /[0-9a-f]{64}/.exec(key === ACCOUNT ? text : key) ?? [];
      return writer === undefined || pubkeys.includes(writer);
    }),
  );
}

function writeCopy(key: string, copy: TabCopy): void {
  // An empty one stays: it tells that what an older session storage holds has been sent.
  if (Object.keys(copy.items).length === 0 && localStorage.getItem(key) === null) return;
  try {
    localStorage.setItem(key, JSON.stringify(copy));
  } catch (error) {
    // There is no room, and the old one would come back.
    localStorage.removeItem(key);
    throw error;
  }
}

function listOwnItems(): Items {
  const { [NAME]: _name, [KEPT_AT]: _keptAt, ...items } = { ...sessionStorage };
  return dropSignedOut(items);
}

/** For whatever has changed something in session storage. */
export function copyTab(): void {
  try {
    nameHistoryEntry();
    const name = getTabName();
    if (!name) return;
    const keptAtMs = Math.max(Date.now(), getKeptAtMs() + 1);
    sessionStorage.setItem(KEPT_AT, String(keptAtMs));
    writeCopy(COPY_PREFIX + name, { keptAtMs, beganMs: performance.timeOrigin, items: listOwnItems() });
  } catch (error) {
    console.warn("[storage] what is being written is kept for this tab only:", error);
  }
}

/** To be called once an account has left the list. */
export function forgetSignedOutTexts(): void {
  try {
    for (const { key, items, ...copy } of findCopies()) {
      writeCopy(key, { ...copy, items: dropSignedOut(items) });
    }
  } catch (error) {
    console.warn("[storage] texts of who has signed out could not be removed:", error);
  }
}

/**
 * For changes that other pages make to local storage. A duplicated tab begins with its original's name, and each page writes
 * its copy as it begins. The original answers with its own, and the duplicate takes another name: only the original can get an
 * older session storage with this one.
 */
export function followCopy({ key, newValue }: Pick<StorageEvent, "key" | "newValue">): void {
  if (!key?.startsWith(COPY_PREFIX) || key !== COPY_PREFIX + getTabName()) return;
  const { keptAtMs, beganMs } = Object(parseJson(newValue));
  // What other pages of this tab have written is heard once Back brings this one again.
  if (keptAtMs <= getKeptAtMs()) return;
  // The answer has to be newer, also by a clock that stands still for a while.
  sessionStorage.setItem(KEPT_AT, String(keptAtMs));
  if (beganMs <= performance.timeOrigin) {
    sessionStorage.setItem(NAME, createName());
    nameHistoryEntry();
  }
  copyTab();
}
