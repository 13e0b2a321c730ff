import type { Event } from "nostr-tools/core";
import type { Seeding } from "./seeding.ts";

const NAMES = { root: ["A", "E", "K", "P"], parent: ["a", "e", "k", "p"] } as const;

/** The tags of a comment: capital letters name what began the talk, small ones what it answers. */
export function createCommentTags({ writer }: Seeding, root: Event, parent: Event): string[][] {
  const name = (event: Event, [a, e, k, p]: readonly [string, string, string, string]) => {
    const hint = writer.getRelayHint(writer.getName(event.pubkey));
    const address = writer.getAddress(event);
    return [
      ...(address ? [[a, address, hint]] : []),
      [e, event.id, hint, event.pubkey],
      [k, String(event.kind)],
      [p, event.pubkey, hint],
    ];
  };
  return [...name(root, NAMES.root), ...name(parent, NAMES.parent)];
}
