import { BoundedMap } from "../util/boundedMap.ts";
import type { RelayHandle } from "./relayTypes.ts";

const MAX_EVENTS = 100_000;

/** Remembers which relays have an event. */
export class SeenRelays {
  readonly #relays = new BoundedMap<string, readonly RelayHandle[]>({ maxSize: MAX_EVENTS });
  /** Most events are seen on one relay: they share its list. */
  readonly #alone = new WeakMap<RelayHandle, readonly RelayHandle[]>();

  track(eventId: string, relay: RelayHandle): void {
    const known = this.#relays.get(eventId);
    if (known?.some(({ url }) => url === relay.url)) return;
    if (known) this.#relays.set(eventId, [...known, relay]);
    else {
      const alone = this.#alone.get(relay) ?? [relay];
      this.#alone.set(relay, alone);
      this.#relays.set(eventId, alone);
    }
  }

  get(eventId: string): RelayHandle[] {
    return [...(this.#relays.get(eventId) ?? [])];
  }
}
