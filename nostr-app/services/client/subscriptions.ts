import type { NostrEvent } from "nostr-tools/core";
import { type Filter, matchFilters } from "nostr-tools/filter";
import type { RelaySource } from "../relays/relayTypes.ts";
import { type RelaysHandlers, subscribeToRelays } from "../relays/subscribeToRelays.ts";
import { holdsPrivateKey } from "../util/privateKeys.ts";
import { createRelayLogins, type RelayLoginsDeps } from "./relayLogins.ts";
import type { SeenEvents } from "./seenEvents.ts";

export type SubscribeHandlers = Pick<
  RelaysHandlers,
  | "isStoredOnly"
  | "onevent"
  | "oneose"
  | "onanswer"
  | "onresume"
  | "ongap"
  | "onclose"
  | "onAllClose"
  | "startLogin"
> & {
  /** Somebody else's note or link names the relays. */
  isByHint?: boolean | undefined;
};

export interface Subscription {
  /** As that of `subscribeToRelays`; without it no relay has been lost. */
  getCompleteUntil?: (urls: Iterable<string>) => number;
  close(): void;
}

export type QueryHandlers = Pick<SubscribeHandlers, "onevent" | "onanswer" | "ongap">;

/** An event that this client has published, and where. */
export interface NewEventDetail {
  event: NostrEvent;
  relays: string[];
}

const NEW_EVENT = "newEvent";

export interface SubscriptionDeps extends Pick<SeenEvents, "trackEventSeenOn">, RelayLoginsDeps {
  pool: RelaySource;
  announcements: EventTarget;
}

export function createSubscriptions(deps: SubscriptionDeps) {
  const { pool, announcements, trackEventSeenOn } = deps;
  const { getAuthenticator, allowLogins, noteEvent, createRules } = createRelayLogins(deps);

  /** Each event comes once, from the relay that was first. */
  function subscribe(
    urls: string[],
    filter: Filter | Filter[],
    { isByHint, ...handlers }: SubscribeHandlers,
  ): Subscription {
    const filters = [filter].flat().filter(({ search = "" }) => !holdsPrivateKey(search));
    const relayUrls = new Set(filters.length > 0 ? urls : []);
    const publishedFilters = filters.filter(({ search }) => search === undefined);
    const seenIds = new Set<string>();

    function deliver(event: NostrEvent): void {
      if (seenIds.has(event.id)) return;
      seenIds.add(event.id);
      handlers.onevent?.(event);
    }

    function handleNewEvent(announcement: Event): void {
      if (!(announcement instanceof CustomEvent)) return;
      const { event, relays }: NewEventDetail = announcement.detail;
      const isForUs = relays.some((url) => relayUrls.has(url)) && matchFilters(publishedFilters, event);
      if (isForUs) deliver(event);
    }

    announcements.addEventListener(NEW_EVENT, handleNewEvent);
    const subscription = subscribeToRelays(pool, [...relayUrls], filters, {
      ...handlers,
      onevent: deliver,
      receivedEvent: (relay, event) => {
        noteEvent(relay, event);
        trackEventSeenOn(event.id, relay);
      },
      alreadyHaveEvent: (id) => seenIds.has(id),
      ...createRules(filters, isByHint),
    });
    return {
      getCompleteUntil: subscription.getCompleteUntil,
      close(): void {
        announcements.removeEventListener(NEW_EVENT, handleNewEvent);
        subscription.close();
      },
    };
  }

  /** All that the relays hold. Takes some 10 s at most. */
  function query(
    urls: string[],
    filter: Filter | Filter[],
    handlers: QueryHandlers = {},
  ): Promise<NostrEvent[]> {
    return new Promise((resolve) => {
      const events: NostrEvent[] = [];
      const finish = () => {
        subscription.close();
        resolve(events);
      };
      const subscription = subscribe(urls, filter, {
        isStoredOnly: true,
        onanswer: handlers.onanswer,
        ongap: handlers.ongap,
        onevent: (event) => {
          handlers.onevent?.(event);
          events.push(event);
        },
        oneose: (areAllDone) => areAllDone && finish(),
        onAllClose: finish,
      });
    });
  }

  return {
    getAuthenticator,
    allowLogins,
    subscribe,
    query,
    /** Tells this client's own subscriptions of an event, without the way over the relays. */
    emitNewEvent(event: NostrEvent, relays: string[]): void {
      announcements.dispatchEvent(new CustomEvent<NewEventDetail>(NEW_EVENT, { detail: { event, relays } }));
    },
  };
}
export type Subscriptions = ReturnType<typeof createSubscriptions>;
