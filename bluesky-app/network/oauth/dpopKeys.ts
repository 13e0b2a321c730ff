import { withTabLock } from "../../core/pageLife/tabLock.ts";
import { KVIndexedDB } from "../../core/utils/storage/kvIndexedDB.ts";

const LEGACY_KEYPAIR_KEY = "dpop_keypair";
const RECORD_KEY = "keypair";
const ECDSA_P256 = { name: "ECDSA", namedCurve: "P-256" };

export interface DPoPKeypair {
  /** Signs and can never be exported. */
  privateKey: CryptoKey;
  publicJwk: JsonWebKey;
  /**
   * The key database could be neither read nor written: this pair serves the page only, and the pair that the
   * accounts' tokens are bound to may still be there.
   */
  isStandIn?: boolean;
}

export class DPoPKeyStore {
  readonly #db = new KVIndexedDB("oauth-dpop", "keys");

  async get(): Promise<DPoPKeypair | undefined> {
    const stored = await this.#db.get(RECORD_KEY);
    return isKeypair(stored) ? stored : undefined;
  }

  async put({ privateKey, publicJwk }: DPoPKeypair): Promise<void> {
    await this.#db.put(RECORD_KEY, { privateKey, publicJwk });
  }
}

function isKeypair(value: unknown): value is DPoPKeypair {
  return typeof value === "object" && value !== null && "privateKey" in value && "publicJwk" in value;
}

/** Takes a pair over from where older versions kept it, where its private key could be read. */
export async function migrateDPoPKeypairFromLocalStorage(
  keyStore: Pick<DPoPKeyStore, "put">,
): Promise<DPoPKeypair | undefined> {
  const stored = localStorage.getItem(LEGACY_KEYPAIR_KEY);
  if (!stored) return undefined;
  let keypair: DPoPKeypair;
  try {
    const { privkey, pubkey }: { privkey: JsonWebKey; pubkey: JsonWebKey } = JSON.parse(stored);
    const privateKey = await crypto.subtle.importKey("jwk", privkey, ECDSA_P256, false, ["sign"]);
    keypair = { privateKey, publicJwk: pubkey };
  } catch (error) {
    // The message of a parse failure quotes the text, which is a private key.
    console.warn("oauth: DPoP keypair migration failed", error instanceof Error ? error.name : "");
    localStorage.removeItem(LEGACY_KEYPAIR_KEY);
    return undefined;
  }
  try {
    await keyStore.put(keypair);
    localStorage.removeItem(LEGACY_KEYPAIR_KEY);
  } catch (error) {
    console.warn("oauth: failed to persist migrated DPoP keypair", error);
  }
  return keypair;
}

async function generateKeypair(): Promise<DPoPKeypair> {
  const { privateKey, publicKey } = await crypto.subtle.generateKey(ECDSA_P256, false, ["sign", "verify"]);
  return { privateKey, publicJwk: await crypto.subtle.exportKey("jwk", publicKey) };
}

/** The one key pair of this origin: every account's tokens are bound to it. */
export async function loadOrGenerateDPoPKeypair(
  createKeyStore: () => Pick<DPoPKeyStore, "get" | "put"> = () => new DPoPKeyStore(),
): Promise<DPoPKeypair> {
  let keyStore = createKeyStore();
  const migrated = await migrateDPoPKeypairFromLocalStorage(keyStore);
  if (migrated) return migrated;

  let couldRead = true;
  try {
    const stored = await keyStore.get().catch(() => {
      // A new pair in place of a good one signs every account out, and a store whose opening failed stays failed.
      keyStore = createKeyStore();
      return keyStore.get();
    });
    if (stored) return stored;
  } catch (error) {
    couldRead = false;
    console.warn("oauth: failed to read DPoP keypair from storage", error);
  }

  return withTabLock("oauth-dpop-keypair", async () => {
    // Two tabs of a first visit have to end up with the same pair.
    const madeMeanwhile = await keyStore.get().catch(() => undefined);
    if (madeMeanwhile) return madeMeanwhile;
    const keypair = await generateKeypair();
    try {
      await keyStore.put(keypair);
    } catch (error) {
      console.warn("oauth: failed to persist DPoP keypair", error);
      if (!couldRead) keypair.isStandIn = true;
    }
    return keypair;
  });
}
