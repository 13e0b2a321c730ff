import type { mastodon } from "masto";
import { clientApi } from "../api/clients.ts";
import { forgetAnswers } from "../api/forgetAnswers.ts";
import { getAPIVersions } from "../api/instance.ts";
import { store } from "../storage/store.ts";
import { isRecord } from "../util/isRecord.ts";
import { memoizeAsync } from "../util/memoize.ts";
import { wait } from "../util/wait.ts";
import { states } from "./states.ts";

type List = mastodon.v1.List;

interface KnownLists {
  lists: List[];
  updatedAt: number;
}

const KEY = "lists";
const MEMO_MS = 60_000;
const REFRESH_AFTER_MS = 86_400_000;
/** A browser that doesn't get round to its cache must not make a list that is gone look as if it were there. */
const LONGEST_WAIT_MS = 2000;

const isKnownLists = (value: unknown): value is KnownLists => isRecord(value) && Array.isArray(value.lists);

const byTitle = (a: List, b: List) => a.title.localeCompare(b.title);

function readKnown(): KnownLists | null {
  const known = store.account.get(KEY, isKnownLists);
  if (!known?.lists.length) return null;
  // The device's clock was ahead then: they would count as new for as long.
  return known.updatedAt > Date.now() ? { ...known, updatedAt: 0 } : known;
}

function keep(lists: List[]): void {
  if (lists.length === 0) store.account.del(KEY);
  else store.account.set(KEY, { lists: [...lists].sort(byTitle), updatedAt: Date.now() });
}

/** What was asked before a change no longer holds. */
function forgetAsked(): void {
  states.listChanges++;
  fetchLists.cache.clear();
  fetchList.cache.clear();
}

// Another tab knows newer ones.
globalThis.addEventListener?.("storage", ({ key }) => key === KEY && forgetAsked());

/** The user's lists as the server has them, by title. */
export const fetchLists = memoizeAsync(
  async (): Promise<List[]> => {
    const [count, askedAt] = [states.listChanges, Date.now()];
    const lists = await clientApi().masto.v1.lists.list();
    const sorted = [...lists].sort(byTitle);
    setTimeout(() => {
      // An answer from before a change is older than that. Another tab may have changed them meanwhile, too.
      if (count === states.listChanges && (readKnown()?.updatedAt ?? 0) <= askedAt) keep(sorted);
    }, 1);
    return sorted;
  },
  { expires: MEMO_MS },
);

/** The user's lists as last known, at once; asked for when none are. Never fails. */
export async function getLists(): Promise<List[]> {
  const known = readKnown();
  if (!known) return fetchLists().catch(() => []);
  if (Date.now() - known.updatedAt > REFRESH_AFTER_MS) void fetchLists().catch(() => {});
  return known.lists;
}

export const fetchList = memoizeAsync(
  (id: string): Promise<List> => clientApi().masto.v1.lists.$select(id).fetch(),
  {
    expires: MEMO_MS,
  },
);

export async function getList(id: string): Promise<List> {
  return readKnown()?.lists.find((list) => list.id === id) ?? fetchList(id);
}

export async function getListTitle(id: string): Promise<string> {
  return (await getList(id)).title ?? "";
}

export function addListToCache(list: List): void {
  const known = readKnown();
  forgetAsked();
  // Read anew since it was made, they may hold it already.
  if (known) keep([...known.lists.filter(({ id }) => id !== list.id), list]);
}

export function updateListInCache(list: List): void {
  const known = readKnown();
  forgetAsked();
  if (known?.lists.some(({ id }) => id === list.id)) {
    keep(known.lists.map((each) => (each.id === list.id ? list : each)));
  }
}

export async function removeListFromCache(id: string): Promise<void> {
  // The service worker would go on answering for it.
  await Promise.race([forgetAnswers(), wait(LONGEST_WAIT_MS)]);
  const known = readKnown();
  forgetAsked();
  if (known?.lists.some((list) => list.id === id)) keep(known.lists.filter((list) => list.id !== id));
}

/** Whether the current server has collections of accounts. */
export function supportsCollections(): boolean {
  return Number(getAPIVersions().mastodon) >= 10;
}
