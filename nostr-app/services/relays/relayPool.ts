import { normalizeUrl } from "../util/url.ts";
import { isInsecureUrl, isWebsocketUrl } from "../util/urlTests.ts";
import { watchNetworkState } from "./networkWatch.ts";
import { RelayConnection } from "./relayConnection.ts";
import { type KnownLimits, NOTHING_KNOWN } from "./relayLimits.ts";
import type { RelayHandle, RelaySource } from "./relayTypes.ts";
import { SeenRelays } from "./seenRelays.ts";
import { type SignatureChecks, sharedSignatureChecks } from "./signatures/signatureChecks.ts";
import { DialQueue } from "./sockets/dialQueue.ts";
import { takeEarlySocket } from "./sockets/earlySocket.ts";
import { RelaySocket, type Socket } from "./sockets/relaySocket.ts";
import { WorkerSockets } from "./sockets/workerSockets.ts";

const workerSockets = new WorkerSockets();

export interface RelayPoolOptions {
  allowInsecure?: boolean;
  /** Ends all connections; without it the pool lives as long as the page. */
  lifetime?: AbortSignal;
  /** In place of the browser's. */
  websocketImplementation?: new (
    url: string,
  ) => Socket;
  signatureChecks?: Pick<SignatureChecks, "check" | "prepare">;
  limits?: KnownLimits | undefined;
}

/** The relays that the page is connected to itself. */
export class RelayPool implements RelaySource {
  readonly #relays = new Map<string, RelayConnection>();
  readonly #seenOn = new SeenRelays();
  readonly #dialQueue = new DialQueue();
  readonly #signatureChecks: Pick<SignatureChecks, "check" | "prepare">;
  readonly #createSocket: (url: string) => Socket;
  readonly #limits: KnownLimits;
  #healthCheckPromise: Promise<void> | undefined;
  #networkOnline = true;
  #allowInsecure: boolean;
  #trustedInsecureRelays = new Set<string>();

  constructor(options: RelayPoolOptions = {}) {
    this.#allowInsecure = options.allowInsecure ?? false;
    const { websocketImplementation: GivenSocket, limits = NOTHING_KNOWN } = options;
    this.#limits = limits;
    if (!GivenSocket) workerSockets.prepare();
    this.#createSocket = (url) =>
      GivenSocket ? new GivenSocket(url) : (takeEarlySocket(url) ?? workerSockets.create(url));
    this.#signatureChecks = options.signatureChecks ?? sharedSignatureChecks;
    this.#signatureChecks.prepare();
    watchNetworkState(this, options.lifetime);
    options.lifetime?.addEventListener("abort", () => this.close([...this.#relays.keys()]));
  }

  async ensureRelay(url: string): Promise<RelayConnection> {
    if (!isWebsocketUrl(normalizeUrl(url))) throw new Error(`Not the address of a relay: ${url}`);
    return this.getRelay(url);
  }

  getRelay(url: string): RelayConnection {
    const relayUrl = normalizeUrl(url);
    const known = this.#relays.get(relayUrl);
    if (known) return known;
    const relay = new RelayConnection({
      url: relayUrl,
      networkOnline: this.#networkOnline,
      assertConnectionAllowed: () => this.#assertConnectionAllowed(relayUrl),
      createConnection: (isRead) =>
        new RelaySocket(relayUrl, {
          checkEvent: (event) => this.#signatureChecks.check(event),
          dialQueue: this.#dialQueue,
          isRead,
          createSocket: this.#createSocket,
          getLimits: (count) => this.#limits.get(relayUrl, count),
        }),
      onIdle: () => {
        if (this.#relays.get(relayUrl) === relay) this.#relays.delete(relayUrl);
      },
    });
    this.#relays.set(relayUrl, relay);
    return relay;
  }

  learnLimits(url: string): Promise<void> {
    return this.#limits.learn(normalizeUrl(url));
  }

  getMaxLimit(url: string): number {
    return this.#limits.get(normalizeUrl(url), 0).maxLimit;
  }

  getMaxEventSize(url: string): number {
    return this.#limits.get(normalizeUrl(url), 0).maxEventLength;
  }

  setAllowInsecure(allowInsecure: boolean): void {
    this.#allowInsecure = allowInsecure;
  }

  /** These may be connected to without encryption, whatever the setting says. */
  setTrustedInsecureRelayUrls(urls: string[]): void {
    this.#trustedInsecureRelays = new Set(urls.map(normalizeUrl));
  }

  #assertConnectionAllowed(url: string): void {
    if (this.#allowInsecure || !isInsecureUrl(url) || this.#trustedInsecureRelays.has(url)) return;
    throw new Error(`Insecure relay connection blocked: ${url}`);
  }

  setNetworkOnline(isOnline: boolean): void {
    if (isOnline === this.#networkOnline) return;
    this.#networkOnline = isOnline;
    for (const relay of this.#relays.values()) relay.setNetworkOnline(isOnline);
  }

  checkRelays(): Promise<void> {
    if (!this.#networkOnline) return Promise.resolve();
    this.#healthCheckPromise ??= this.#checkHealth();
    return this.#healthCheckPromise;
  }

  async #checkHealth(): Promise<void> {
    await Promise.allSettled([...this.#relays.values()].map((relay) => relay.checkHealth()));
    this.#healthCheckPromise = undefined;
    // The network may have gone and come back meanwhile.
    for (const relay of [...this.#relays.values()]) {
      if (!relay.connected && !relay.isWaitingToRetry) relay.connectForSubscriptions();
    }
  }

  close(urls: string[]): void {
    for (const url of new Set(urls.map(normalizeUrl))) {
      const relay = this.#relays.get(url);
      this.#relays.delete(url);
      relay?.shutdown("relay closed by pool");
    }
  }

  forgetLogins(): void {
    for (const relay of this.#relays.values()) relay.forgetLogin();
  }

  getSeenRelays(eventId: string): RelayHandle[] {
    return this.#seenOn.get(eventId);
  }

  trackEventSeen(eventId: string, relay: RelayHandle): void {
    this.#seenOn.track(eventId, relay);
  }

  listConnectionStatus(): Map<string, boolean> {
    const connected = [...this.#relays.values()].filter((relay) => relay.connected);
    return new Map(connected.map(({ url }) => [url, true]));
  }
}
