import { attempt } from "../util/attempt.ts";
import { ENTRY_EVENTS, noteInEntry } from "../util/historyEntry.ts";
import { CHOICE_COPY, copyChoice, getAccounts } from "./accounts.ts";
import { session } from "./keyValueStorage.ts";
import { COPIED_AT, writeTabCopy } from "./writeTabCopy.ts";

// A tab can come back without its session storage (phones), or with an older one that may name another account (Chromium). So
// local storage has copies by the tab's name, of unsent texts and of the account, written as a page begins and at each change.
// A duplicated tab begins with its original's name: the original hears of its copy, answers with its own, and the duplicate
// takes another name.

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
  const former = localStorage.getItem(copyKey);
  if (!isSignedIn(writer)) localStorage.removeItem(copyKey);
  // An empty one stays: it tells that what an older session storage holds has been sent. The moment alone is no change.
  else if (former ? !former.endsWith(` ${JSON.stringify(texts)}`) : texts.length > 0)
    writeTabCopy(copyKey, texts);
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

/** Back brings a page again with the session storage that it was left with, however much later pages have changed. */
const takeUpAgain = ({ persisted }: PageTransitionEvent) => persisted && takeUpTab();

/**
 * Belongs at the very start of a page. Android ends whole browsers in the background: they open their tabs again with the
 * history, but without the session storage. What was being written there comes back then, in its own tab only.
 */
export function takeUpTab(): void {
  // Chromium draws pages that somebody is about to ask for, and forgets their session storage when it shows them.
  document.addEventListener("prerenderingchange", takeUpTab, { once: true });
  addEventListener("pageshow", takeUpAgain);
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
  const knownAtMs = Number(session.get(COPIED_AT));
  for (const key of listCopies("")) attempt(() => takeBack(key, name, knownAtMs));
}

function takeBack(copyKey: string, name = "", knownAtMs = 0): void {
  const copy = localStorage.getItem(copyKey) ?? "";
  const copiedAtMs = Number.parseInt(copy, 10);
  if (Date.now() - copiedAtMs > MAX_AGE_MS) localStorage.removeItem(copyKey);
  else if (copyKey.endsWith(` ${name}`) && copiedAtMs > knownAtMs) {
    const writer = copyKey.slice(COPIES.length, -name.length - 1);
    for (const key of Object.keys({ ...sessionStorage })) if (getWriter(key) === writer) session.del(key);
    for (const [key, text] of JSON.parse(copy.slice(copy.indexOf("[")))) session.set(key, text);
    if (copiedAtMs > Number(session.get(COPIED_AT))) session.set(COPIED_AT, String(copiedAtMs));
  }
}

/** Keeps the tab's name in each page of its history, and apart from that of a duplicated tab. Gives what ends it. */
export function keepTabName(): () => void {
  const end = new AbortController();
  for (const type of ENTRY_EVENTS) addEventListener(type, nameEntry, { signal: end.signal });
  nameEntry();
  addEventListener("storage", keepApart, { signal: end.signal });
  // Now that an answer would be heard.
  copyChoice();
  return () => end.abort();
}

/**
 * A duplicated tab begins with its original's name, and each page writes down its account once it listens. The original
 * answers with its own, and the duplicate takes another name: only the original can get an older session storage with this one.
 */
function keepApart({ key, newValue }: StorageEvent): void {
  const name = session.get(NAME);
  if (!newValue || key !== CHOICE_COPY + name) return;
  const [copiedAtMs = 0, beganMs = 0] = newValue.split(" ", 2).map(Number);
  // What other pages of this tab have written is heard once Back brings this one again.
  if (copiedAtMs <= Number(session.get(COPIED_AT))) return;
  // The answer has to be newer, also by a clock that stands still for a while.
  session.set(COPIED_AT, String(copiedAtMs));
  if (beganMs <= performance.timeOrigin) {
    session.set(NAME, createName());
    if (session.get(NAME) === name) return;
    nameEntry();
    for (const one of new Set(Object.keys({ ...sessionStorage }).map(getWriter)))
      if (one) attempt(() => copyTextsOf(one));
  }
  copyChoice();
}
