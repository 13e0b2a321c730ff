import type { Event } from "nostr-tools/core";
import { v2 as nip44 } from "nostr-tools/nip44";
import { getLetterKey } from "../letters.ts";
import type { PracticeRelay } from "../relays/relay.ts";
import { createKey, finalizeEvent, generateSecretKey, getPublicKey } from "../signing.ts";

const KEY_REQUEST = 4454;
const KEY_TRANSFER = 4455;
const THINKING_MS = 2000;

/**
 * Somebody's other device, which already has the key of the letters. It hands it to a new device that asks for it, as
 * if its owner had compared the codes on both.
 */
export function startOtherDevice(name: string, relays: PracticeRelay[]): void {
  const key = createKey(name);
  const pubkey = getPublicKey(key);
  const answered = new Set<string>();

  function answer(request: Event): void {
    const client = request.tags.find(([tag]) => tag === "P")?.[1];
    if (request.kind !== KEY_REQUEST || request.pubkey !== pubkey || !client || answered.has(client)) return;
    answered.add(client);
    const onceKey = generateSecretKey();
    const letterKey = Buffer.from(getLetterKey(name)).toString("hex");
    const transfer = {
      kind: KEY_TRANSFER,
      content: nip44.encrypt(letterKey, nip44.utils.getConversationKey(onceKey, client)),
      tags: [
        ["P", getPublicKey(onceKey)],
        ["p", client],
      ],
    };
    const send = () => {
      const event = finalizeEvent({ ...transfer, created_at: Math.floor(Date.now() / 1000) }, key);
      for (const relay of relays) relay.publish(event);
    };
    setTimeout(send, THINKING_MS).unref();
  }

  for (const relay of relays) relay.listen(answer);
}
