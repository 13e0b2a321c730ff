import type { EventTemplate, NostrEvent } from "nostr-tools/core";
import type { Filter } from "nostr-tools/filter";

export type SignAuthEvent = (draft: EventTemplate) => Promise<NostrEvent>;

export interface Closer {
  close(reason?: string): void;
}

/** What happens to the subscription on one relay. */
export interface SubscriptionHandlers {
  /** Only what the relay holds now is wanted, so that it need not keep the subscription after that. */
  isStoredOnly?: boolean | undefined;
  /** Called for every delivery, also of an event that is known already. */
  receivedEvent?: ((relay: RelayHandle, event: NostrEvent) => void) | undefined;
  /** Says true of an event that need not be checked and delivered once more. */
  alreadyHaveEvent?: ((eventId: string) => boolean) | undefined;
  onevent?: (event: NostrEvent) => void;
  /**
   * `isAnswer` is false when the relay itself never said that it has sent all it holds. Called again after a lost
   * connection.
   */
  oneose?: (isAnswer?: boolean) => void;
  /** The connection was lost and is there again; what came meanwhile is missing. */
  onresume?: () => void;
  onclose?: (reason: string) => void;
}

/** One relay, whoever holds the connection to it. */
export interface RelayHandle {
  readonly url: string;
  readonly connected: boolean;
  /** Another number means another connection, which knows nothing of an earlier login. */
  readonly generation?: number;
  /** It has asked who is there, and nobody has told it on this connection. */
  readonly wantsLogin?: boolean;
  /** Milliseconds. */
  publishTimeout: number;
  /** Fails with the relay's reason when it refuses the event. */
  publish(event: NostrEvent): Promise<unknown>;
  auth(sign: SignAuthEvent): Promise<unknown>;
  subscribe(filters: Filter[], handlers: SubscriptionHandlers): Closer;
}

/** All relays that the client talks to. */
export interface RelaySource {
  ensureRelay(url: string): Promise<RelayHandle>;
  getRelay(url: string): RelayHandle;
  /** Asks a relay for its own limits, unless it has told them. Ends when it has answered, or can't. */
  learnLimits(url: string): Promise<void>;
  /** How many events a relay sends at most to one question, as far as that is known. */
  getMaxLimit(url: string): number;
  /** Bytes of the largest event that a relay takes, as far as that is known. */
  getMaxEventSize(url: string): number;
  setAllowInsecure(allowInsecure: boolean): void;
  setTrustedInsecureRelayUrls(urls: string[]): void;
  setNetworkOnline(isOnline: boolean): unknown;
  checkRelays(): Promise<unknown>;
  close(urls: string[]): void;
  /** Somebody else uses the client now: nobody may go on as the one before. */
  forgetLogins(): void;
  getSeenRelays(eventId: string): RelayHandle[];
  trackEventSeen(eventId: string, relay: RelayHandle): void;
}
