import type { NostrEvent } from "nostr-tools/core";
import { decrypt, encrypt, getConversationKey } from "nostr-tools/nip44";
import { SimplePool } from "nostr-tools/pool";
import { finalizeEvent, generateSecretKey, getPublicKey } from "nostr-tools/pure";
import { NsecSigner } from "./NsecSigner.ts";

const SIGNER_MESSAGE = 24133;

interface TestRequest {
  id: string;
  method: string;
  params: string[];
  clientPubkey: string;
}

/**
 * A remote signer for tests that listens already, with a key of its own beside that of the account. `handle` can be
 * changed at any time.
 */
export async function createTestBunker(relayUrl: string, accountKey: Uint8Array = generateSecretKey()) {
  const signerKey = generateSecretKey();
  const pubkey = getPublicKey(signerKey);
  const account = new NsecSigner();
  let accountPubkey = account.login(accountKey);
  // Browsers put off connections while many others fail, as they do in the tests beside this one.
  const pool = new SimplePool();
  pool.maxWaitForConnection = 20_000;
  let isClosed = false;

  async function carryOut({ method, params: [first = "", second = ""] }: TestRequest): Promise<string> {
    switch (method) {
      case "get_public_key":
        return accountPubkey;
      case "sign_event":
        return JSON.stringify(await account.signEvent(JSON.parse(first)));
      case "nip44_encrypt":
        return account.nip44Encrypt(first, second);
      case "nip44_decrypt":
        return account.nip44Decrypt(first, second);
      case "switch_relays":
        return "null";
      default:
        return "ack";
    }
  }

  function write(clientPubkey: string, message: object): NostrEvent {
    const content = encrypt(JSON.stringify(message), getConversationKey(signerKey, clientPubkey));
    const created_at = Math.floor(Date.now() / 1000);
    return finalizeEvent(
      { kind: SIGNER_MESSAGE, content, tags: [["p", clientPubkey]], created_at },
      signerKey,
    );
  }

  async function send(clientPubkey: string, message: object, url = relayUrl): Promise<void> {
    await Promise.any(pool.publish([url], write(clientPubkey, message)));
  }

  const bunker = {
    pubkey,
    get accountPubkey() {
      return accountPubkey;
    },
    /** From now on it signs for this account. */
    adopt: (key: Uint8Array) => {
      accountPubkey = account.login(key);
    },
    url: `bunker://${pubkey}?relay=${encodeURIComponent(relayUrl)}&secret=open`,
    /** The methods that were asked for. */
    requests: [] as string[],
    /** Gives the result; what it throws is the answer's error. */
    handle: carryOut,
    carryOut,
    /** A message that nobody has got yet. */
    write,
    send,
    close: () => {
      isClosed = true;
      pool.destroy();
    },
  };

  async function answer(event: NostrEvent): Promise<void> {
    const text = decrypt(event.content, getConversationKey(signerKey, event.pubkey));
    const request: TestRequest = { ...JSON.parse(text), clientPubkey: event.pubkey };
    bunker.requests.push(request.method);
    const result = await bunker.handle(request).then(
      (given) => ({ result: given }),
      (error: Error) => ({ result: "", error: error.message }),
    );
    // The test may have ended the relay.
    await send(event.pubkey, { id: request.id, ...result }).catch(() => {});
  }

  function listen(onReady?: () => void): void {
    pool.subscribe(
      [relayUrl],
      { kinds: [SIGNER_MESSAGE], "#p": [pubkey], limit: 0 },
      { onevent: answer, oneose: onReady, onclose: () => !isClosed && setTimeout(listen, 50) },
    );
  }
  await new Promise<void>(listen);
  return bunker;
}
