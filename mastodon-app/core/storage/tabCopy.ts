import { attempt } from "../util/attempt.ts";
import { getAccounts } from "./accounts.ts";
import { session } from "./keyValueStorage.ts";

/** This tab's name, in its session storage and in each entry of its history */
const NAME = "tab";
const COPY_PREFIX = "tabCopy ";
const MAX_AGE_MS = 28 * 24 * 60 * 60 * 1000;
const ENTRY_EVENTS = ["popstate", "hashchange", "pushState", "replaceState"];
/** Whom the tab speaks for */
const ACCOUNT_KEYS = ["currentAccount", "currentAccountInstance"];

type Items = Readonly<Record<string, string>>;

/** The account that has written an unsent text: keys begin as in "edit 1@a.example#7" or "texts 1@a.example note 5". */
const getWriter = (key: string): string | undefined => /^(?:edit|texts) ([^ #]+)/.exec(key)?.[1];

const getCopyKey = () => COPY_PREFIX + session.get(NAME);
const listCopies = () => Object.keys(localStorage).filter((key) => key.startsWith(COPY_PREFIX));

/** The moment of its writing, a space, then what was kept */
const readCopy = (key: string): Items => {
  const copy = localStorage.getItem(key) ?? "";
  return JSON.parse(copy.slice(copy.indexOf(" ")));
};

function writeCopy(key: string, items: Items): void {
  const text = ` ${JSON.stringify(items)}`;
  if (!Object.keys(items).some(getWriter)) localStorage.removeItem(key);
  else if (!localStorage.getItem(key)?.endsWith(text)) localStorage.setItem(key, Date.now() + text);
}

/** For whatever has changed something unsent. Who has signed out leaves nothing to the next visitor. */
export function copyTab(): void {
  attempt(() => {
    const signedIn = getAccounts().filter(({ accessToken }) => accessToken);
    const writers = signedIn.map(({ info, instanceURL }) => `${info.id}@${instanceURL}`);
    const isKept = ([key]: [string, unknown]) =>
      ACCOUNT_KEYS.includes(key) || writers.includes(getWriter(key) ?? "");
    writeCopy(getCopyKey(), Object.fromEntries(Object.entries({ ...sessionStorage }).filter(isKept)));
  });
}

/** The account has signed out; what others have written in the same tabs stays. */
export function forgetCopiesOf(account: string): void {
  for (const key of attempt(listCopies) ?? []) {
    attempt(() => {
      const others = Object.entries(readCopy(key)).filter(([item]) => getWriter(item) !== account);
      writeCopy(key, Object.fromEntries(others));
    });
  }
}

function nameEntry(): void {
  const name = session.get(NAME);
  // Browsers refuse it after a hundred times in a few seconds.
  if (name && history.state?.[NAME] !== name)
    attempt(() => history.replaceState({ ...history.state, [NAME]: name }, ""));
}

const createName = () => Math.random().toString(36).slice(2);

/**
 * Belongs at the very start of a page. Android ends whole browsers in the background: they open their tabs again with the
 * history, but without the session storage. What was being written there comes back then, in its own tab only.
 */
export function takeUpTab(): void {
  const entryName: unknown = history.state?.[NAME];
  // A window that the client opens begins with a copy of that page's storage.
  if (session.get(NAME) && (entryName || !window.opener)) return;
  attempt(() => {
    for (const key of listCopies()) {
      const ageMs = Date.now() - Number.parseInt(localStorage.getItem(key) ?? "", 10);
      if (!(ageMs < MAX_AGE_MS)) localStorage.removeItem(key);
    }
  });
  const name = typeof entryName === "string" ? entryName : createName();
  attempt(() => Object.assign(sessionStorage, readCopy(COPY_PREFIX + name)));
  session.set(NAME, name);
}

/** Names each page of the tab's history as long as the client is open. Gives what ends it. */
export function keepTabName(): () => void {
  const end = new AbortController();
  for (const type of ENTRY_EVENTS) addEventListener(type, nameEntry, { signal: end.signal });
  nameEntry();
  // A duplicated tab has the same name until one of the two has written something.
  const followOther = ({ key }: StorageEvent) => {
    if (key !== getCopyKey()) return;
    session.set(NAME, createName());
    nameEntry();
    copyTab();
  };
  addEventListener("storage", followOther, { signal: end.signal });
  return () => end.abort();
}
