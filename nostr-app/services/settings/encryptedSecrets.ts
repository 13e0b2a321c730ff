import { base64 } from "@scure/base";
import { fireAndForget } from "../util/fireAndForget.ts";
import { openDatabase, transact } from "../util/transact.ts";
import { withTimeLimit } from "../util/withTimeLimit.ts";
import type { KeyValueStore } from "./deviceStore.ts";
import { isObject, parseJson } from "./formats.ts";
import type { SecretKeeper } from "./secretStore.ts";

/** The entry of the key-value store that holds the encrypted record. */
export const ENCRYPTED_SECRETS_KEY = "encryptedSecrets";

const DATABASE_NAME = "corvane-keys";
const KEYS = "keys";
/** A database that never answers must not hold up the other tabs. */
const DATABASE_TIME_LIMIT = 20_000;

/** The key can be used by the browser but not read; its id tells which records it has encrypted. */
interface DeviceKey {
  id: string;
  key: CryptoKey;
}

async function generateKey(): Promise<DeviceKey> {
  const key = await crypto.subtle.generateKey({ name: "AES-GCM", length: 256 }, false, [
    "encrypt",
    "decrypt",
  ]);
  return { id: crypto.randomUUID(), key };
}

/** Gives the stored key, or stores the offered one when there is none: two tabs may try at the same moment. */
async function keepKey(offered: DeviceKey): Promise<DeviceKey> {
  const database = await openDatabase(DATABASE_NAME, 1, async ({ db }) => void db.createObjectStore(KEYS));
  database.onversionchange = () => database.close();
  try {
    // Strict: the record that needs this key must not reach the disk before it.
    const begin = async () => database.transaction(KEYS, "readwrite", { durability: "strict" });
    return await transact(begin, async (transaction) => {
      const completed = new Promise<void>((resolve, reject) => {
        transaction.oncomplete = () => resolve();
        transaction.onabort = () => reject(transaction.error);
      });
      const keys = transaction.objectStore(KEYS);
      const reading: IDBRequest<DeviceKey | undefined> = keys.get("secrets");
      reading.onsuccess = () => {
        if (!reading.result) keys.put(offered, "secrets");
      };
      await completed;
      return reading.result ?? offered;
    });
  } finally {
    database.close();
  }
}

/** Keeps the record encrypted in the key-value store, under a key that never leaves the browser's database. */
export function createEncryptedSecrets(storage: KeyValueStore): SecretKeeper {
  let current: DeviceKey | undefined;
  const seenKeys = new Map<string, CryptoKey>();
  let isAsked = false;

  /** A device that runs short of room may delete the database, and with it the only copy of a key. */
  function askToKeepDatabase(): void {
    if (isAsked) return;
    isAsked = true;
    fireAndForget(async () => globalThis.navigator.storage.persist());
  }

  /** Asks the database each time: the browser may have cleared it while this page was open. */
  async function getKey(): Promise<DeviceKey> {
    current = await withTimeLimit(keepKey(current ?? (await generateKey())), DATABASE_TIME_LIMIT);
    seenKeys.set(current.id, current.key);
    return current;
  }

  return {
    // Browsers offer their cryptography to secure pages only.
    isAvailable: async () => Boolean(globalThis.crypto?.subtle && globalThis.indexedDB),

    load: async () => {
      await getKey();
      const text = storage.getItem(ENCRYPTED_SECRETS_KEY);
      if (text === null) return undefined;
      const stored = parseJson(text);
      if (!isObject(stored)) throw new Error("The stored record is unreadable");
      const { keyId, nonce, data } = stored;
      if (typeof keyId !== "string" || typeof nonce !== "string" || typeof data !== "string") {
        throw new Error("The stored record has an unknown form");
      }
      const key = seenKeys.get(keyId);
      if (!key) {
        console.error("[storage] the key of the stored secrets is gone; they can't be read again");
        return undefined;
      }
      const cipher = { name: "AES-GCM", iv: new Uint8Array(base64.decode(nonce)) };
      const bytes = await crypto.subtle.decrypt(cipher, key, new Uint8Array(base64.decode(data)));
      askToKeepDatabase();
      return JSON.parse(new TextDecoder().decode(bytes));
    },

    save: async (record) => {
      const { id, key } = await getKey();
      const iv = crypto.getRandomValues(new Uint8Array(12));
      const bytes = new TextEncoder().encode(JSON.stringify(record));
      const data = new Uint8Array(await crypto.subtle.encrypt({ name: "AES-GCM", iv }, key, bytes));
      storage.setItem(
        ENCRYPTED_SECRETS_KEY,
        JSON.stringify({ keyId: id, nonce: base64.encode(iv), data: base64.encode(data) }),
      );
      askToKeepDatabase();
    },
  };
}
