import { bytesToHex, randomBytes } from "@noble/hashes/utils.js";
import { generateSecretKey, getPublicKey } from "nostr-tools/pure";
import { DEFAULT_NOSTRCONNECT_RELAYS } from "../../services/constants/urls.ts";
import { isDesktopShell } from "../../services/desktop/desktopBridge.ts";
import { createNostrConnectUri } from "../signers/bunkerPointer.ts";

const SECRET_LENGTH = 16;

/** How a signer app shows this client to its user. */
export function getNostrConnectClientInfo(): { name: string; url?: string } {
  return isDesktopShell() ? { name: "Corvane(Desktop)" } : { name: location.host, url: location.origin };
}

type WaitForSigner = (clientSecretKey: Uint8Array, uri: string) => Promise<string>;

/** An address of this client for one signer, and the wait for it, which begins once. */
export function createNostrConnection() {
  const clientSecretKey = generateSecretKey();
  const uri = createNostrConnectUri({
    clientPubkey: getPublicKey(clientSecretKey),
    relays: DEFAULT_NOSTRCONNECT_RELAYS,
    // The only proof of who answers.
    secret: bytesToHex(randomBytes(SECRET_LENGTH)),
    ...getNostrConnectClientInfo(),
  });
  let waiting: Promise<string> | undefined;
  return {
    uri,
    wait: (waitForSigner: WaitForSigner): Promise<string> => {
      waiting ??= waitForSigner(clientSecretKey, uri);
      return waiting;
    },
  };
}
