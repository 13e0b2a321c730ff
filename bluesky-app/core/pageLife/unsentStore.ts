import { isOneWindow } from "../utils/device.ts";
import { KVIndexedDB } from "../utils/storage/kvIndexedDB.ts";
import { wait } from "../utils/waiting/waiting.ts";
import { putFile, type StoredFile, toFile } from "./storedFile.ts";
import { copyTab, dropCopiesOf, getUnsentPrefix, keepTabApart, MAX_COPY_AGE_MS } from "./tabCopy.ts";

type UnsentName =
  "thread" | "waiting" | "group" | `message/${string}` | `staged/${string}` | `field/${string}`;

let owner = "";

/** An only window comes back without the storage of its tab. */
const getStorage = (): Storage => (isOneWindow() ? localStorage : sessionStorage);

/** Names the account that writes on this page: nobody else finds its texts. */
export function keepUnsentFor(did: string, isSignedIn: () => boolean): void {
  owner = did;
  setTimeout(() => void dropOldFiles(did), CLEARING_DELAY_MS);
  if (getStorage() === sessionStorage) keepTabApart(did, isSignedIn);
}

/**
 * Keeps what is typed and not sent yet for the page that takes the place of this one, since phones end pages in the
 * background without a word. Null when there is nothing (more) to keep.
 */
export function keepUnsent(name: UnsentName, value: unknown): void {
  const key = getUnsentPrefix(owner) + name;
  const storage = getStorage();
  try {
    if (value === null) storage.removeItem(key);
    else storage.setItem(key, JSON.stringify(value));
    if (storage === sessionStorage) copyTab(owner);
  } catch (error) {
    console.warn("What is being written could not be kept for the next page", error);
  }
}

export function readUnsent<Value>(name: UnsentName): Value | null {
  try {
    return JSON.parse(getStorage().getItem(getUnsentPrefix(owner) + name) ?? "null");
  } catch (error) {
    console.warn("What was being written could not be read", error);
    return null;
  }
}

/** All that the account has kept so; empty when there is nothing. */
export const listUnsent = (): string =>
  Object.entries(getStorage())
    .filter(([key]) => key.startsWith(getUnsentPrefix(owner)))
    .join();

/** A database that doesn't answer must not hold up whoever signs out. */
const FORGETTING_PATIENCE_MS = 3000;
/** The first posts need the device more. */
const CLEARING_DELAY_MS = 60_000;
const FILES = "unsent-file/";
const files = new KVIndexedDB("tavrel-unsent-files", "files");
const getFolder = (did: string) => `${FILES}${did}/`;

async function dropFiles(from: string, to: string): Promise<void> {
  try {
    await files.delete(IDBKeyRange.bound(from, to));
  } catch (error) {
    console.warn("Files of what was being written could not be deleted", error);
  }
}

/** Those that were given up with their tab. While some text still names a file they wait for a later start. */
async function dropOldFiles(did: string): Promise<void> {
  const folder = getFolder(did);
  if (Object.values(localStorage).some((text: string) => text.includes(folder))) return;
  await dropFiles(folder, `${folder}${Date.now() - MAX_COPY_AGE_MS}`);
}

export const isUnsentFile = (path: string): boolean => path.startsWith(FILES);

/** Files are too large for where texts are kept. Gives the path, for `keepUnsent`, once the file is safe. */
export async function keepUnsentFile(file: Blob | string): Promise<string> {
  const path = `${getFolder(owner)}${Date.now()}/${crypto.randomUUID()}`;
  if (typeof file === "string") await files.put(path, file);
  else await putFile(file, (stored) => files.put(path, stored));
  return path;
}

export async function readUnsentFile<Kept extends Blob | string>(path: string): Promise<Kept | undefined> {
  const stored = await files.get<StoredFile | string>(path);
  return (typeof stored === "object" ? toFile(stored) : stored) as Kept | undefined;
}

export const dropUnsentFile = (path: string): Promise<void> => dropFiles(path, path);

/** For an account that leaves this device. */
export async function forgetUnsentOf(did: string): Promise<void> {
  // The installed client and the browser's tabs share their accounts.
  for (const storage of [localStorage, sessionStorage])
    for (const key of Object.keys(storage)) if (key.startsWith(getUnsentPrefix(did))) storage.removeItem(key);
  dropCopiesOf(did);
  await Promise.race([dropFiles(getFolder(did), `${getFolder(did)}\uffff`), wait(FORGETTING_PATIENCE_MS)]);
}
