import { finalizeEvent, generateSecretKey, getPublicKey } from "nostr-tools/pure";

/** Somebody who sends money. */
export function createPayer(secretKey = generateSecretKey()) {
  return {
    pubkey: getPublicKey(secretKey),
    /** The tag of a receipt that proves who has sent it. */
    describeZap: (content = "", tags: string[][] = []): string[] => {
      const request = finalizeEvent({ kind: 9734, content, tags, created_at: 0 }, secretKey);
      return ["description", JSON.stringify(request)];
    },
  };
}
