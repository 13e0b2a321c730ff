import { isOneWindow } from "../device.ts";
import { copyTab, dropCopiesOf, getUnsentPrefix, keepTabApart } from "./tabCopy.ts";

type UnsentName =
  "thread" | "waiting" | "group" | `message/${string}` | `staged/${string}` | `field/${string}`;

let owner = "";

/** An only window comes back without the storage of its tab. */
const getStorage = (): Storage => (isOneWindow() ? localStorage : sessionStorage);

/** Names the account that writes on this page: nobody else finds its texts. */
export function keepUnsentFor(did: string, isSignedIn: () => boolean): void {
  owner = did;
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

/** For an account that leaves this device. */
export function forgetUnsentOf(did: string): void {
  const storage = getStorage();
  for (const key of Object.keys(storage)) if (key.startsWith(getUnsentPrefix(did))) storage.removeItem(key);
  dropCopiesOf(did);
}
