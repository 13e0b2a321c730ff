import { bytesToHex, hexToBytes } from "@noble/hashes/utils.js";
import { generateSecretKey, getPublicKey } from "nostr-tools/pure";
import { useEffect, useState } from "react";
import { tabStore } from "../../services/settings/tabStore.ts";
import { localStorageService } from "../../services/singletons.ts";

/** The key that was shown last, as long as nobody can have an account with it. */
let offered: Uint8Array | undefined;

/** It outlives the page: phones put that away while its user keeps the key in another app. */
const SECRET_NAME = "newKey";
/** The latest ones, each of another tab. */
const MAX_KEPT = 5;
/** The public key, in the tab alone: whoever signs up in another one gets a key that nobody else has seen. */
const TAB_KEY = "new account";

const readKept = (): string[] => localStorageService.getSecret(SECRET_NAME)?.split(" ") ?? [];
const isOf = (pubkey: string | null) => (key: string) => getPublicKey(hexToBytes(key)) === pubkey;

function offer(secretKey: Uint8Array): Uint8Array {
  offered = secretKey;
  const key = bytesToHex(secretKey);
  const isReplaced = isOf(tabStore.read(TAB_KEY));
  const others = readKept().filter((other) => other !== key && !isReplaced(other));
  localStorageService.setSecret(SECRET_NAME, [key, ...others].slice(0, MAX_KEPT).join(" "));
  tabStore.write(TAB_KEY, getPublicKey(secretKey));
  return secretKey;
}

function findOffered(): Uint8Array | undefined {
  const pubkey = tabStore.read(TAB_KEY);
  const key = pubkey ? readKept().find(isOf(pubkey)) : undefined;
  return key === undefined ? undefined : hexToBytes(key);
}

/**
 * For every login: its owner may have logged in with the backup of that key. Who signed up with it once more would lose
 * the lists that the account has by then.
 */
export function forgetNewKey(loggedIn: string | null = null): void {
  const isOver = [tabStore.read(TAB_KEY), loggedIn].map(isOf);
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
  const [secretKey, setSecretKey] = useState(() => offered ?? offer(findOffered() ?? generateSecretKey()));
  const [keptKey, setKeptKey] = useState<Uint8Array>();
  const [isBackedUp, setIsBackedUp] = useState(false);
  useEffect(() => {
    const tell = () => setKeptKey(secretKey);
    localStorageService.secretsSaved().then(tell, tell);
  }, [secretKey]);
  return {
    secretKey,
    isKept: keptKey === secretKey,
    isBackedUp,
    setIsBackedUp,
    generate(): void {
      setSecretKey(offer(generateSecretKey()));
      setIsBackedUp(false);
    },
  };
}
