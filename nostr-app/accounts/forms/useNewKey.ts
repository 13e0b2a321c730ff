import { bytesToHex, hexToBytes } from "@noble/hashes/utils.js";
import { generateSecretKey, getPublicKey } from "nostr-tools/pure";
import { useEffect, useState } from "react";
import type { NewKey } from "../../providers/contexts/NostrContext.ts";
import { tabStore } from "../../services/settings/tabStore.ts";
import { localStorageService } from "../../services/singletons.ts";

/** The key that was shown last, as long as nobody can have an account with it. */
let offered: NewKey | undefined;

/** It outlives the page: phones put that away while its user keeps the key in another app. */
const SECRET_NAME = "newKey";
/** The latest ones, each of another tab. */
const MAX_KEPT = 5;
/** The public key and its age, in the tab alone: whoever signs up in another one gets a key that nobody else has seen. */
const TAB_KEY = "new account";

const readKept = (): string[] => localStorageService.getSecret(SECRET_NAME)?.split(" ") ?? [];
const isOf = (pubkey: string | null | undefined) => (key: string) => getPublicKey(hexToBytes(key)) === pubkey;
const readTab = () => tabStore.read(TAB_KEY)?.split(" ") ?? [];

function offer(newKey: NewKey): NewKey {
  offered = newKey;
  const { secretKey, madeAtMs } = newKey;
  const key = bytesToHex(secretKey);
  const isReplaced = isOf(readTab()[0]);
  const others = readKept().filter((other) => other !== key && !isReplaced(other));
  localStorageService.setSecret(SECRET_NAME, [key, ...others].slice(0, MAX_KEPT).join(" "));
  tabStore.write(TAB_KEY, `${getPublicKey(secretKey)} ${madeAtMs}`);
  return newKey;
}

const makeKey = (): NewKey => ({ secretKey: generateSecretKey(), madeAtMs: Date.now() });

function findOffered(): NewKey | undefined {
  const [pubkey, madeAtMs] = readTab();
  const key = pubkey ? readKept().find(isOf(pubkey)) : undefined;
  return key === undefined
    ? undefined
    : { secretKey: hexToBytes(key), madeAtMs: Number(madeAtMs) || Date.now() };
}

/**
 * For every login: its owner may have logged in with the backup of that key. Who signed up with it once more would lose
 * the lists that the account has by then.
 */
export function forgetNewKey(loggedIn: string | null = null): void {
  const isOver = [readTab()[0], loggedIn].map(isOf);
  offered = undefined;
  tabStore.remove(TAB_KEY);
  const kept = readKept();
  const others = kept.filter((key) => !isOver.some((isKeyOver) => isKeyOver(key)));
  if (others.length < kept.length) localStorageService.setSecret(SECRET_NAME, others.join(" ") || undefined);
}

/**
 * A key for a new account, and whether its owner has a backup of it. Who has closed the form or the page by accident finds
 * the same key again: a backup of another one would open an empty account. So nobody should take it along before
 * `isKept`: this device has stored it then, or can't.
 */
export function useNewKey() {
  const [newKey, setNewKey] = useState(() => offered ?? offer(findOffered() ?? makeKey()));
  const [keptKey, setKeptKey] = useState<NewKey>();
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
