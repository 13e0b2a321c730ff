import { attempt } from "../util/attempt.ts";
import { ENTRY_EVENTS, noteInEntry } from "../util/historyEntry.ts";
import { CHOICE_COPY, copyChoice, getAccounts } from "./accounts.ts";
import { session } from "./keyValueStorage.ts";

/** Under this key the tab's name lies in its session storage and in each entry of its history. */
const NAME = "tab";
const COPIES = "tabCopy ";
const MAX_AGE_MS = 28 * 24 * 60 * 60 * 1000;

const createName = () => Math.random().toString(36).slice(2);

/** The account that has written an unsent text: keys begin as in "edit 1@a.example#7" or "texts 1@a.example note 5". */
const getWriter = (key: string): string | undefined => /^(?:edit|texts) ([^ #]+)/.exec(key)?.[1];

const isSignedIn = (writer: string) =>
  getAccounts().some(
    ({ info, instanceURL, accessToken }) => accessToken && `${info.id}@${instanceURL}` === writer,
  );

const listCopies = (start: string) =>
  attempt(() => Object.keys(localStorage).filter((key) => key.startsWith(COPIES + start))) ?? [];

function copyTextsOf(writer: string): void {
  const copyKey = `${COPIES}${writer} ${session.get(NAME)}`;
  const texts = Object.entries({ ...sessionStorage }).filter(([key]) => getWriter(key) === writer);
  const copy = ` ${JSON.stringify(texts)}`;
  if (texts.length === 0 || !isSignedIn(writer)) localStorage.removeItem(copyKey);
  // The moment of its writing alone is no change.
  else if (!localStorage.getItem(copyKey)?.endsWith(copy)) {
    // Where there is no room for the new one, the old one would come back.
    localStorage.removeItem(copyKey);
    localStorage.setItem(copyKey, Date.now() + copy);
  }
}

/** For whatever has changed an unsent text. */
export function copyText(key: string): void {
  const writer = getWriter(key);
  if (writer) attempt(() => copyTextsOf(writer));
}

/** Who signs out leaves nothing to the next visitor, in no tab. */
export function forgetCopiesOf(writer: string): void {
  for (const key of listCopies(`${writer} `)) attempt(() => localStorage.removeItem(key));
}

/** Whether an unsent text of any tab speaks of this id, also of a tab that is still to open again */
export const isInCopies = (id: string): boolean =>
  listCopies("").some((key) => attempt(() => localStorage.getItem(key)?.includes(id)));

/** Says in the history whose entry this is: which tab's, and for which account. */
export function nameEntry(): void {
  const name = [NAME, "currentAccount", "currentAccountInstance"].map((key) => session.get(key)).join(" ");
  if (history.state?.[NAME] !== name) noteInEntry({ [NAME]: name });
}

/**
 * Belongs at the very start of a page. Android ends whole browsers in the background: they open their tabs again with the
 * history, but without the session storage. What was being written there comes back then, in its own tab only.
 */
export function takeUpTab(): void {
  // Chromium draws pages that somebody is about to ask for, and forgets their session storage when it shows them.
  document.addEventListener("prerenderingchange", takeUpTab, { once: true });
  const entry: unknown = history.state?.[NAME];
  // A window that the client opens begins with a copy of that page's storage, its name included.
  const known = entry || !window.opener ? session.get(NAME) : null;
  const [name, account, instance] = known ? [known] : typeof entry === "string" ? entry.split(" ") : [];
  session.set(NAME, name || createName());
  if (account && instance) {
    session.set("currentAccount", account);
    session.set("currentAccountInstance", instance);
  }
  // For a known tab, too: once it has been on other sites, Chromium can give it a session storage of some time before.
  for (const key of listCopies("")) attempt(() => takeBack(key, name));
}

function takeBack(copyKey: string, name: string | undefined): void {
  const copy = localStorage.getItem(copyKey) ?? "";
  const isOld = Date.now() - Number.parseInt(copy, 10) > MAX_AGE_MS;
  if (isOld) localStorage.removeItem(copyKey);
  else if (copyKey.endsWith(` ${name}`))
    for (const [key, text] of JSON.parse(copy.slice(copy.indexOf(" ")))) session.set(key, text);
}

/** Keeps the tab's name in each page of its history, and apart from that of a duplicated tab. Gives what ends it. */
export function keepTabName(): () => void {
  const end = new AbortController();
  for (const type of ENTRY_EVENTS) addEventListener(type, nameEntry, { signal: end.signal });
  nameEntry();
  // The first of the two to hear that its copy is no longer its own takes another name.
  const leaveCopy = ({ key }: StorageEvent) => {
    const [writer = "", name] = key?.startsWith(COPIES) ? key.slice(COPIES.length).split(" ") : [];
    if (!name || name !== session.get(NAME)) return;
    if (!key?.startsWith(CHOICE_COPY) && !isSignedIn(writer)) return;
    session.set(NAME, createName());
    nameEntry();
    copyChoice();
    for (const one of new Set(Object.keys({ ...sessionStorage }).map(getWriter)))
      if (one) attempt(() => copyTextsOf(one));
  };
  addEventListener("storage", leaveCopy, { signal: end.signal });
  return () => end.abort();
}
