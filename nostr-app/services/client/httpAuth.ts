import { base64 } from "@scure/base";
import { HTTPAuth } from "nostr-tools/kinds";
import { type EventSigner, signEventWith } from "./signer.ts";

/** The value of an HTTP Authorization header that proves who asks (NIP-98). */
export async function signHttpAuthWith(
  signer: EventSigner,
  url: string,
  method: string,
  content = "",
): Promise<string> {
  const event = await signEventWith(signer, {
    content,
    kind: HTTPAuth,
    created_at: Math.floor(Date.now() / 1000),
    tags: [
      ["u", url],
      ["method", method],
    ],
  });
  return `Nostr ${base64.encode(new TextEncoder().encode(JSON.stringify(event)))}`;
}
