import { BoundedMap } from "../util/boundedMap.ts";
import type { RelayHandle } from "./relayTypes.ts";

const MAX_EVENTS = 100_000;

/** Remembers which relays have an event. */
export class SeenRelays {
  readonly #relays = new BoundedMap<string, RelayHandle[]>({ maxSize: MAX_EVENTS });

  track(eventId: string, relay: RelayHandle): void {
    const known = this.#relays.get(eventId);
    if (!known) this.#relays.set(eventId, [relay]);
    else if (!known.some(({ url }) => url === relay.url)) known.push(relay);
  }

  get(eventId: string): RelayHandle[] {
    return [...(this.#relays.get(eventId) ?? [])];
  }
}
