import type { NostrEvent } from "nostr-tools/core";
import { getEventKey } from "../events/coordinates.ts";

/** What people reply to: an event, or the id of something outside the network, such as a web address. */
export type Stuff = NostrEvent | string;

export interface ResolvedStuff {
  event: NostrEvent | undefined;
  externalContent: string | undefined;
  /** Under this key the replies are kept. */
  stuffKey: string;
}

export function resolveStuff(stuff: Stuff | null | undefined): ResolvedStuff {
  if (!stuff) return { event: undefined, externalContent: undefined, stuffKey: "" };
  return typeof stuff === "string"
    ? { event: undefined, externalContent: stuff, stuffKey: stuff }
    : { event: stuff, externalContent: undefined, stuffKey: getEventKey(stuff) };
}
