import { attempt } from "../util/attempt.ts";
import { isStandalone } from "./accounts.ts";
import { createKeyValueStorage } from "./keyValueStorage.ts";
import { copyText } from "./tabCopy.ts";

/** On a phone an installed client is one window, which comes back without the storage of its tab. */
function getPlatformStorage(): Storage {
  const isPhone = globalThis.matchMedia?.("(hover: none) and (pointer: coarse)").matches;
  return isPhone && isStandalone() ? localStorage : sessionStorage;
}

/**
 * What is typed and not sent yet, for the page that takes the place of this one: phones end hidden pages without a word, and whole
 * browsers. Other tabs have texts of their own.
 */
export const unsentTexts = createKeyValueStorage(getPlatformStorage, copyText);

export const listUnsentTexts = (prefix: string): string[] =>
  attempt(() => Object.keys(getPlatformStorage()).filter((key) => key.startsWith(prefix))) ?? [];
