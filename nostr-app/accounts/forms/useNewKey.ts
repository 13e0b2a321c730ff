import { bytesToHex, hexToBytes } from "@noble/hashes/utils.js";
import { generateSecretKey, getPublicKey } from "nostr-tools/pure";
import { useEffect, useState } from "react";
import type { NewKey } from "../../providers/contexts/NostrContext.ts";
import { tabStore } from "../../services/settings/tabStore.ts";
import { localStorageService } from "../../services/singletons.ts";

interface OfferedKey extends NewKey {
  /** An earlier one was shown in this tab, which can't be shown again. Its owner may have saved or used it. */
  isAnother: boolean;
}

/** The key that was shown last, as long as nobody can have an account with it. */
let offered: OfferedKey | undefined;

/** It outlives the page: phones put that away while its user keeps the key in another app. */
const SECRET_NAME = "newKey";
/** The latest ones, each of another tab. */
const MAX_KEPT = 5;
/** What is known of the key in the tab alone: whoever signs up in another one gets a key that nobody else has seen. */
const TAB_KEY = "new account";
const ANOTHER = "another";

const readKeys = (text: string | undefined) => text?.split(" ") ?? [];
const readKept = () => readKeys(localStorageService.getSecret(SECRET_NAME));
const changeKept = (change: (keys: string[]) => string[]) =>
  localStorageService.changeSecret(SECRET_NAME, (text) => change(readKeys(text)).join(" ") || undefined);
const isOf = (pubkey: string | null | undefined) => (key: string) => getPublicKey(hexToBytes(key)) === pubkey;
/** The public key, its age, and whether it is another one than before. */
const readTab = () => tabStore.read(TAB_KEY)?.split(" ") ?? [];

function offer(newKey: OfferedKey): OfferedKey {
  offered = newKey;
  const { secretKey, madeAtMs, isAnother } = newKey;
  const key = bytesToHex(secretKey);
  const isReplaced = isOf(readTab()[0]);
  changeKept((keys) =>
    [key, ...keys.filter((other) => other !== key && !isReplaced(other))].slice(0, MAX_KEPT),
  );
  tabStore.write(TAB_KEY, [getPublicKey(secretKey), madeAtMs, ...(isAnother ? [ANOTHER] : [])].join(" "));
  return newKey;
}

const makeKey = (isAnother = false): OfferedKey => ({
  secretKey: generateSecretKey(),
  madeAtMs: Date.now(),
  isAnother,
});

function findOrMakeKey(): OfferedKey {
  const [pubkey, madeAtMs, note] = readTab();
  const key = pubkey ? readKept().find(isOf(pubkey)) : undefined;
  return key === undefined
    ? makeKey(pubkey !== undefined)
    : { secretKey: hexToBytes(key), madeAtMs: Number(madeAtMs) || Date.now(), isAnother: note === ANOTHER };
}

/**
 * For every login: its owner may have logged in with the backup of that key. Who signed up with it once more would lose
 * the lists that the account has by then.
 */
export function forgetNewKey(loggedIn: string | null = null): void {
  const isOver = [readTab()[0], loggedIn].map(isOf);
  offered = undefined;
  tabStore.remove(TAB_KEY);
  const isWanted = (key: string) => !isOver.some((isKeyOver) => isKeyOver(key));
  if (!readKept().every(isWanted)) changeKept((keys) => keys.filter(isWanted));
}

/**
 * A key for a new account, and whether its owner has a backup of it. Who has closed the form or the page by accident finds
 * the same key again: a backup of another one would open an empty account. So nobody should take it along before
 * `isKept`: this device has stored it then, or can't.
 */
export function useNewKey() {
  const [newKey, setNewKey] = useState(() => offered ?? offer(findOrMakeKey()));
  const [keptKey, setKeptKey] = useState<OfferedKey>();
  const [isBackedUp, setIsBackedUp] = useState(false);
  useEffect(() => {
    const tell = () => setKeptKey(newKey);
    localStorageService.secretsSaved().then(tell, tell);
  }, [newKey]);
  return {
    newKey,
    isKept: keptKey === newKey,
    isBackedUp,
    setIsBackedUp,
    generate(): void {
      setNewKey(offer(makeKey()));
      setIsBackedUp(false);
    },
  };
}
