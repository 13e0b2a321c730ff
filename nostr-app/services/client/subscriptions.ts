import type { NostrEvent } from "nostr-tools/core";
import { type Filter, matchFilters } from "nostr-tools/filter";
import { AdditionalKind } from "../constants/kinds.ts";
import type { RelayHandle, RelaySource, SignAuthEvent } from "../relays/relayTypes.ts";
import { BrokenConnectionError } from "../relays/sockets/relaySocket.ts";
import { subscribeToRelays } from "../relays/subscribeToRelays.ts";
import { holdsPrivateKey } from "../util/privateKeys.ts";
import { normalizeUrl } from "../util/url.ts";
import type { RelaySettings } from "./relaySettings.ts";
import type { SeenEvents } from "./seenEvents.ts";
import { type EventSigner, signEventWith, UnreachableSignerError } from "./signer.ts";

export interface SubscribeHandlers {
  /** Only what relays hold now is wanted, not what comes later. */
  isStoredOnly?: boolean;
  onevent?: (event: NostrEvent) => void;
  /** Called for each relay that is done, whether it answered or not. */
  oneose?: (areAllDone: boolean) => void;
  /**
   * Called for each relay that said itself that it has sent all it holds. When none did, an empty result means "could
   * not ask", never "there is none".
   */
  onanswer?: (url: string) => void;
  /** A lost connection is there again; what came meanwhile is missing. */
  onresume?: () => void;
  /** A relay has sent only its newest events: from before `completeFrom`, in seconds, some may be missing. */
  ongap?: (completeFrom: number) => void;
  onclose?: (url: string, reason: string) => void;
  onAllClose?: (reasons: string[]) => void;
  startLogin?: () => void;
}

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

export interface SubscriptionDeps
  extends Pick<SeenEvents, "trackEventSeenOn">,
    Pick<RelaySettings, "isChosenRelay"> {
  pool: RelaySource;
  announcements: EventTarget;
  getSigner: () => EventSigner | undefined;
  /** Whoever is logged in. */
  getPubkey: () => string | undefined;
}

const isAbout =
  (pubkey: string | undefined) =>
  ({ authors, "#p": recipients }: Filter): boolean =>
    [authors, recipients].some((pubkeys) => pubkeys?.length === 1 && pubkeys[0] === pubkey);

/** Whom a relay doesn't serve it refuses the next page, too, and the same question about other people. */
function describeQuestion(filters: Filter[]): string {
  const kindsOfFilters = filters.map(({ since: _since, until: _until, limit: _limit, ...filter }) =>
    JSON.stringify([Object.keys(filter).sort(), filter.kinds?.toSorted((a, b) => a - b)]),
  );
  return [...new Set(kindsOfFilters)].sort().join();
}

export function createSubscriptions(deps: SubscriptionDeps) {
  const { pool, announcements, getSigner, getPubkey, isChosenRelay, trackEventSeenOn } = deps;
  // Always the same function for a signer, so that subscriptions which need the same login can share it.
  const signFunctions = new WeakMap<EventSigner, SignAuthEvent>();
  /** Relays where the last login came to nothing. Whoever has refused it is not asked again without a press. */
  const vainLogins = new WeakMap<EventSigner, Set<string>>();
  /** By relay, the questions that it has refused after a login. It may answer others. */
  const refusedQuestions = new WeakMap<EventSigner, Map<string, Set<string>>>();
  /** Relays that ask everybody who is there, and have given a private message before they knew. */
  const openRelays = new Set<string>();

  function getAuthenticator() {
    const signer = getSigner();
    if (!signer) return undefined;
    const sign = signFunctions.get(signer) ?? ((draft) => signEventWith(signer, draft));
    signFunctions.set(signer, sign);
    return async (relay: RelayHandle) => {
      const vainUrls = vainLogins.get(signer) ?? new Set();
      vainLogins.set(signer, vainUrls);
      try {
        await relay.auth(sign);
        vainUrls.delete(relay.url);
      } catch (error) {
        const isAnswer = !(error instanceof BrokenConnectionError || error instanceof UnreachableSignerError);
        if (isAnswer) vainUrls.add(relay.url);
        throw error;
      }
    };
  }

  function isLoginVain(url: string, question: string): boolean {
    const signer = getSigner();
    if (!signer) return false;
    const relayUrl = normalizeUrl(url);
    const isRefused = refusedQuestions.get(signer)?.get(relayUrl)?.has(question);
    return isRefused || vainLogins.get(signer)?.has(relayUrl) === true;
  }

  function noteRefusal(url: string, question: string): void {
    const signer = getSigner();
    if (!signer) return;
    const refused = refusedQuestions.get(signer) ?? new Map<string, Set<string>>();
    refusedQuestions.set(signer, refused);
    const relayUrl = normalizeUrl(url);
    refused.set(relayUrl, (refused.get(relayUrl) ?? new Set()).add(question));
  }

  /** Each event comes once, from the relay that was first. */
  function subscribe(urls: string[], filter: Filter | Filter[], handlers: SubscribeHandlers): Subscription {
    const filters = [filter].flat().filter(({ search = "" }) => !holdsPrivateKey(search));
    const relayUrls = new Set(filters.length > 0 ? urls : []);
    const publishedFilters = filters.filter(({ search }) => search === undefined);
    const seenIds = new Set<string>();
    const question = describeQuestion(filters);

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
      receivedEvent: (relay, { id, kind }) => {
        if (kind === AdditionalKind.GIFT_WRAP && relay.wantsLogin) openRelays.add(relay.url);
        trackEventSeenOn(id, relay);
      },
      alreadyHaveEvent: (id) => seenIds.has(id),
      getAuthenticator,
      // Any author can name a relay that wants to know who reads. What is the user's own lies on the user's relays, and
      // must not be missed for one wrong press.
      mayLogIn(url) {
        const isOwn = isAbout(getPubkey());
        return isLoginVain(url, question) ? filters.every(isOwn) : isChosenRelay(url) || filters.some(isOwn);
      },
      isPrivate: (url) =>
        filters.some(({ kinds }) => kinds?.includes(AdditionalKind.GIFT_WRAP)) &&
        filters.every(isAbout(getPubkey())) &&
        !openRelays.has(normalizeUrl(url)) &&
        !isLoginVain(url, question),
      onVainLogin: (url) => noteRefusal(url, question),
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
    /** For a press of the user: these relays may ask for a login once more. */
    allowLogins(urls: string[]): void {
      const signer = getSigner();
      if (!signer) return;
      for (const url of urls.map(normalizeUrl)) {
        vainLogins.get(signer)?.delete(url);
        refusedQuestions.get(signer)?.delete(url);
      }
    },
    subscribe,
    query,
    /** Tells this client's own subscriptions of an event, without the way over the relays. */
    emitNewEvent(event: NostrEvent, relays: string[]): void {
      announcements.dispatchEvent(new CustomEvent<NewEventDetail>(NEW_EVENT, { detail: { event, relays } }));
    },
  };
}
export type Subscriptions = ReturnType<typeof createSubscriptions>;
