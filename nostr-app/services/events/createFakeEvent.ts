import type { NostrEvent } from "nostr-tools/core";
import { ShortTextNote } from "nostr-tools/kinds";
import { randomString } from "../util/randomString.ts";

/** Something that can be drawn like an event but was never sent. */
export function createFakeEvent(fields: Partial<NostrEvent>): NostrEvent {
  return {
    id: randomString(64, { isHex: true }),
    kind: ShortTextNote,
    pubkey: "",
    content: "",
    created_at: 0,
    tags: [],
    sig: "",
    ...fields,
  };
}
