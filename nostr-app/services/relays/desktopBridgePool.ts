import type { EventTemplate, NostrEvent } from "nostr-tools/core";
import type { Filter } from "nostr-tools/filter";
import { BoundedMap } from "../util/boundedMap.ts";
import { fireAndForget } from "../util/fireAndForget.ts";
import { normalizeUrl } from "../util/url.ts";
import { RELAY_CONNECT_TIMEOUT } from "./connectionLimits.ts";
import { watchNetworkState } from "./networkWatch.ts";
import { readReason } from "./readReason.ts";
import type { Closer, RelayHandle, RelaySource, SignAuthEvent, SubscriptionHandlers } from "./relayTypes.ts";
import { SeenRelays } from "./seenRelays.ts";

const MAX_RELAYS = 1000;

/** The desktop shell's relay connections. */
export interface DesktopRelays {
  /** Fails with a message that begins with "auth-required" when the relay wants a login first. */
  publish: (url: string, event: NostrEvent, timeoutMs: number) => Promise<unknown>;
  /** The shell asks for the signature through `onAuthRequest`. */
  auth: (url: string) => Promise<unknown>;
  subscribe: (subId: string, url: string, filters: Filter[]) => Promise<unknown>;
  closeSub: (subId: string) => unknown;
  onSubEvent: (handler: (message: { subId: string; event: NostrEvent; relayUrl: string }) => void) => void;
  onSubEose: (handler: (message: { subId: string }) => void) => void;
  onSubClose: (handler: (message: { subId: string; reason: string }) => void) => void;
  onAuthRequest: (handler: (request: { requestId: string; authEvent: EventTemplate }) => void) => void;
  sendAuthResponse: (
    response: { requestId: string; signedEvent: NostrEvent } | { requestId: string; error: string },
  ) => unknown;
  checkRelays: () => Promise<unknown>;
  setNetworkOnline: (isOnline: boolean) => Promise<unknown>;
  close: (urls: string[]) => unknown;
  setAllowInsecure: (allowInsecure: boolean) => unknown;
  setTrustedInsecureRelayUrls: (urls: string[]) => unknown;
}

type Listeners = Map<string, SubscriptionHandlers>;

function describeError(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}

/** A relay that the desktop shell is connected to. */
export class DesktopBridgeRelay implements RelayHandle {
  readonly url: string;
  readonly connected = true;
  publishTimeout = RELAY_CONNECT_TIMEOUT;
  readonly #relays: DesktopRelays;
  readonly #listeners: Listeners;

  constructor(url: string, relays: DesktopRelays, listeners: Listeners) {
    this.url = url;
    this.#relays = relays;
    this.#listeners = listeners;
  }

  publish(event: NostrEvent): Promise<unknown> {
    return this.#relays.publish(this.url, event, this.publishTimeout);
  }

  /** The signature is made when the shell asks the pool for it. */
  auth(_sign: SignAuthEvent): Promise<unknown> {
    return this.#relays.auth(this.url);
  }

  subscribe(filters: Filter[], handlers: SubscriptionHandlers): Closer {
    const subId = crypto.randomUUID();
    this.#listeners.set(subId, handlers);
    this.#relays.subscribe(subId, this.url, filters).catch((error: unknown) => {
      if (this.#listeners.delete(subId)) handlers.onclose?.(describeError(error));
    });
    return {
      close: () => {
        this.#listeners.delete(subId);
        fireAndForget(() => this.#relays.closeSub(subId));
      },
    };
  }
}

/** The relays of the desktop shell, which holds the connections and checks what comes. */
export class DesktopBridgePool implements RelaySource {
  readonly #relays: DesktopRelays;
  readonly #handles = new BoundedMap<string, DesktopBridgeRelay>({ maxSize: MAX_RELAYS });
  readonly #seenOn = new SeenRelays();
  readonly #listeners: Listeners = new Map();

  /** `getSign` gives the signing function of the current account, or nothing when nobody is logged in. */
  constructor(relays: DesktopRelays | undefined, getSign: () => SignAuthEvent | undefined) {
    if (!relays) throw new Error("The desktop bridge is not available");
    this.#relays = relays;
    relays.onSubEvent(({ subId, event, relayUrl }) => {
      const handlers = this.#listeners.get(subId);
      if (!handlers) return;
      handlers.receivedEvent?.(this.getRelay(relayUrl), event);
      if (!handlers.alreadyHaveEvent?.(event.id)) handlers.onevent?.(event);
    });
    relays.onSubEose(({ subId }) => {
      const handlers = this.#listeners.get(subId);
      if (handlers?.isStoredOnly) fireAndForget(() => relays.closeSub(subId));
      handlers?.oneose?.();
    });
    relays.onSubClose(({ subId, reason }) => {
      const handlers = this.#listeners.get(subId);
      this.#listeners.delete(subId);
      handlers?.onclose?.(readReason(reason));
    });
    relays.onAuthRequest(async ({ requestId, authEvent }) => {
      try {
        const sign = getSign();
        if (!sign) throw new Error("not logged in");
        relays.sendAuthResponse({ requestId, signedEvent: await sign(authEvent) });
      } catch (error) {
        relays.sendAuthResponse({ requestId, error: describeError(error) });
      }
    });
    watchNetworkState(this);
  }

  async ensureRelay(url: string): Promise<DesktopBridgeRelay> {
    return this.getRelay(url);
  }

  getRelay(url: string): DesktopBridgeRelay {
    const relayUrl = normalizeUrl(url);
    const known = this.#handles.get(relayUrl);
    if (known) return known;
    const relay = new DesktopBridgeRelay(relayUrl, this.#relays, this.#listeners);
    this.#handles.set(relayUrl, relay);
    return relay;
  }

  async learnLimits(): Promise<void> {}

  getMaxLimit(): number {
    return Number.POSITIVE_INFINITY;
  }

  getMaxEventSize(): number {
    return Number.POSITIVE_INFINITY;
  }

  async checkRelays(): Promise<void> {
    await this.#relays.checkRelays();
  }

  async setNetworkOnline(isOnline: boolean): Promise<void> {
    await this.#relays.setNetworkOnline(isOnline);
  }

  close(urls: string[]): void {
    fireAndForget(() => this.#relays.close(urls));
  }

  /** The shell holds the connections, and asks for each signature when it needs one. */
  forgetLogins(): void {}

  setAllowInsecure(allowInsecure: boolean): void {
    fireAndForget(() => this.#relays.setAllowInsecure(allowInsecure));
  }

  setTrustedInsecureRelayUrls(urls: string[]): void {
    fireAndForget(() => this.#relays.setTrustedInsecureRelayUrls(urls));
  }

  getSeenRelays(eventId: string): RelayHandle[] {
    return this.#seenOn.get(eventId);
  }

  trackEventSeen(eventId: string, relay: RelayHandle): void {
    this.#seenOn.track(eventId, relay);
  }
}
