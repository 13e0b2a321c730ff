import type { NostrEvent } from "nostr-tools/core";
import type { Filter } from "nostr-tools/filter";
import { RELAY_CONNECT_TIMEOUT, RELAY_MAX_CONNECT_ATTEMPTS, RELAY_RETRY_DELAYS } from "./connectionLimits.ts";
import type { Closer, RelayHandle, SignAuthEvent, SubscriptionHandlers } from "./relayTypes.ts";
import { BrokenConnectionError, type RelaySocket, UnansweredError } from "./sockets/relaySocket.ts";

/** A relay that ends a connection sooner than this may do so every time. */
const SHORT_LIFE_MS = 10_000;

/** A new connection needs a new login, for which some signers ask their user. */
const LOGIN_KEPT_FOR_MS = 60_000;

export type PhysicalRelay = Pick<
  RelaySocket,
  | "connected"
  | "wantsLogin"
  | "onclose"
  | "publishTimeout"
  | "connect"
  | "close"
  | "publish"
  | "auth"
  | "subscribe"
>;

export interface RelayConnectionOptions {
  url: string;
  networkOnline: boolean;
  createConnection: (isRead: () => boolean) => PhysicalRelay;
  /** Throws when this relay must not be connected to. */
  assertConnectionAllowed: () => void;
  /** Called after the connection has closed itself because nobody uses it. */
  onIdle: () => void;
}

/** What a caller subscribed to; it outlives the connections that serve it. */
interface ManagedSubscription {
  filters: Filter[];
  handlers: SubscriptionHandlers;
  eosed: boolean;
  wasAttached: boolean;
  /** Of the present connection, or of the one that has given all that was wanted. */
  physicalSub?: Closer | undefined;
}

/**
 * One relay. It is connected while somebody subscribes, publishes or logs in; a lost connection is opened again, and
 * its subscriptions go on.
 */
export class RelayConnection implements RelayHandle {
  readonly url: string;
  publishTimeout = RELAY_CONNECT_TIMEOUT;
  /** Rises with every new connection and every close, so that what belongs to an older one is known. */
  generation = 0;
  readonly #options: RelayConnectionOptions;
  readonly #subscriptions = new Set<ManagedSubscription>();
  #connection: PhysicalRelay | undefined;
  #connectPromise: Promise<PhysicalRelay> | undefined;
  #connectAbort: AbortController | undefined;
  /** Publishes and logins that are going on. */
  #transientOperations = 0;
  /** Somebody has said on this connection who he is. */
  #hasLogin = false;
  #isLoginOver = false;
  #connectionFailures = 0;
  /** Connections in a row that the relay soon ended again. */
  #shortLives = 0;
  #retryTimer: ReturnType<typeof setTimeout> | undefined;
  #releaseTimer: ReturnType<typeof setTimeout> | undefined;
  #networkOnline: boolean;

  constructor(options: RelayConnectionOptions) {
    this.url = options.url;
    this.#options = options;
    this.#networkOnline = options.networkOnline;
  }

  get connected(): boolean {
    return this.#connection?.connected ?? false;
  }

  get wantsLogin(): boolean {
    return this.#connection?.wantsLogin ?? false;
  }

  subscribe(filters: Filter[], handlers: SubscriptionHandlers): Closer {
    this.#cancelRelease();
    const subscription: ManagedSubscription = {
      filters: structuredClone(filters),
      handlers,
      eosed: false,
      wasAttached: false,
    };
    this.#subscriptions.add(subscription);
    if (this.#connection?.connected) this.#attachSubscription(subscription, this.#connection);
    else this.connectForSubscriptions();
    return { close: () => this.#closeSubscription(subscription) };
  }

  publish(event: NostrEvent): Promise<string> {
    return this.#withRelay(async (relay) => {
      relay.publishTimeout = this.publishTimeout;
      try {
        return await relay.publish(event);
      } catch (error) {
        const isBroken = error instanceof BrokenConnectionError && !(error instanceof UnansweredError);
        if (isBroken && this.#connection === relay) this.#recycle();
        throw error;
      }
    });
  }

  auth(sign: SignAuthEvent): Promise<string> {
    return this.#withRelay((relay) => {
      this.#hasLogin = true;
      return relay.auth(sign);
    });
  }

  /** Only another connection is free of a login. What is being published goes out first. */
  forgetLogin(): void {
    this.#isLoginOver = this.#hasLogin;
    if (this.#isLoginOver && this.#transientOperations === 0) this.#recycle();
  }

  setNetworkOnline(isOnline: boolean): void {
    if (isOnline === this.#networkOnline) return;
    this.#networkOnline = isOnline;
    this.#cancelRetry();
    if (isOnline) this.#connectionFailures = this.#shortLives = 0;
  }

  /** A connection can be dead without anybody knowing, so one that is in use is made anew. */
  async checkHealth(): Promise<void> {
    if (!this.#networkOnline || this.#transientOperations > 0) return;
    if (this.#subscriptions.size === 0) return this.#releaseIfUnused();
    this.#closeConnection();
    await this.#connect();
  }

  get isWaitingToRetry(): boolean {
    return this.#retryTimer !== undefined;
  }

  connectForSubscriptions(): void {
    // A failure is counted where it happens.
    if (this.#subscriptions.size > 0) this.#connect().catch(() => {});
  }

  shutdown(reason: string): void {
    this.#cancelRetry();
    this.#cancelRelease();
    for (const subscription of [...this.#subscriptions]) this.#endSubscription(subscription, reason);
    this.#closeConnection();
  }

  #connect(): Promise<PhysicalRelay> {
    if (!this.#networkOnline) return Promise.reject(new Error("network is offline"));
    if (this.#connection?.connected) return Promise.resolve(this.#connection);
    if (this.#connectPromise) return this.#connectPromise;
    this.#cancelRetry();
    this.#cancelRelease();
    this.generation += 1;
    this.#hasLogin = this.#isLoginOver = false;
    const { generation } = this;
    const abort = new AbortController();
    const forget = () => {
      if (this.generation === generation) this.#connectPromise = this.#connectAbort = undefined;
    };
    this.#connectAbort = abort;
    this.#connectPromise = this.#openConnection(generation, abort.signal).then(
      (relay) => {
        forget();
        return relay;
      },
      (error: unknown) => {
        forget();
        if (this.generation === generation) this.#recordConnectionFailure(error);
        throw error;
      },
    );
    return this.#connectPromise;
  }

  async #openConnection(generation: number, signal: AbortSignal): Promise<PhysicalRelay> {
    this.#options.assertConnectionAllowed();
    const relay = this.#options.createConnection(() => this.#subscriptions.size > 0);
    let openedAtMs: number | undefined;
    this.#connection = relay;
    relay.onclose = () => this.#handleClose(relay, generation, openedAtMs);
    try {
      await relay.connect(RELAY_CONNECT_TIMEOUT, signal);
      if (this.generation !== generation || this.#connection !== relay) {
        relay.close();
        throw new Error("stale relay connection");
      }
    } catch (error) {
      relay.onclose = null;
      if (this.#connection === relay) this.#connection = undefined;
      throw error;
    }
    openedAtMs = performance.now();
    this.#connectionFailures = 0;
    for (const subscription of [...this.#subscriptions]) this.#attachSubscription(subscription, relay);
    return relay;
  }

  /** The connection ended by itself. One that had never opened fails where it is awaited. */
  #handleClose(relay: PhysicalRelay, generation: number, openedAtMs: number | undefined): void {
    if (this.generation !== generation || this.#connection !== relay) return;
    this.#connection = undefined;
    if (openedAtMs === undefined) return;
    const wasShort = performance.now() - openedAtMs < SHORT_LIFE_MS;
    this.#shortLives = wasShort ? this.#shortLives + 1 : 0;
    if (this.#shortLives > RELAY_MAX_CONNECT_ATTEMPTS)
      this.#giveUp(this.#shortLives, "relay connection closed");
    else this.#scheduleRetry(this.#shortLives - 1);
  }

  #recordConnectionFailure(error: unknown): void {
    if (!this.#networkOnline || this.#subscriptions.size === 0) return;
    this.#connectionFailures += 1;
    const failures = this.#connectionFailures;
    if (failures < RELAY_MAX_CONNECT_ATTEMPTS) this.#scheduleRetry(failures);
    else this.#giveUp(failures, error instanceof Error ? error.message : String(error));
  }

  /** The first attempt after a lost connection comes at once (0 failures), later ones take their time. */
  #scheduleRetry(failures: number): void {
    if (!this.#networkOnline || this.#subscriptions.size === 0 || this.#retryTimer) return;
    const delays = [0, ...RELAY_RETRY_DELAYS];
    const delayMs = delays[Math.min(Math.max(failures, 0), delays.length - 1)];
    this.#retryTimer = setTimeout(() => {
      this.#retryTimer = undefined;
      this.connectForSubscriptions();
    }, delayMs);
  }

  #cancelRetry(): void {
    clearTimeout(this.#retryTimer);
    this.#retryTimer = undefined;
  }

  #giveUp(attempts: number, message: string): void {
    const reason = `relay connection unavailable after ${attempts} attempts: ${message}`;
    // Who subscribes again right away has all attempts before him.
    this.#connectionFailures = this.#shortLives = 0;
    for (const subscription of [...this.#subscriptions]) {
      this.#notifyEose(subscription, false);
      this.#endSubscription(subscription, reason);
    }
    this.#cancelRetry();
    this.#scheduleRelease();
  }

  #attachSubscription(subscription: ManagedSubscription, relay: PhysicalRelay): void {
    if (!this.#subscriptions.has(subscription) || subscription.physicalSub) return;
    const { handlers } = subscription;
    const physicalSub = relay.subscribe(subscription.filters, {
      receivedEvent: (event) => handlers.receivedEvent?.(this, event),
      alreadyHaveEvent: handlers.alreadyHaveEvent,
      onevent: handlers.onevent,
      oneose: (isAnswer) => {
        // The place is free for another question. The connection stays until the caller has heard from all relays.
        if (handlers.isStoredOnly) physicalSub.close();
        this.#notifyEose(subscription, isAnswer);
      },
      onresume: () => {
        subscription.eosed = false;
        handlers.onresume?.();
      },
      onclose: (reason) => {
        if (subscription.physicalSub === physicalSub) subscription.physicalSub = undefined;
        if (reason.startsWith("relay connection") || !this.#subscriptions.has(subscription)) return;
        this.#endSubscription(subscription, reason);
        this.#scheduleRelease();
      },
    });
    subscription.physicalSub = physicalSub;
    subscription.eosed = false;
    if (subscription.wasAttached) handlers.onresume?.();
    subscription.wasAttached = true;
  }

  #notifyEose(subscription: ManagedSubscription, isAnswer: boolean): void {
    if (subscription.eosed) return;
    subscription.eosed = true;
    subscription.handlers.oneose?.(isAnswer);
  }

  #closeSubscription(subscription: ManagedSubscription): void {
    if (!this.#subscriptions.delete(subscription)) return;
    subscription.physicalSub?.close();
    if (this.#subscriptions.size === 0) this.#cancelRetry();
    if (this.#hasLogin) this.#scheduleRelease();
    else this.#releaseIfUnused();
  }

  /** Tells the caller, who did not end it himself. */
  #endSubscription(subscription: ManagedSubscription, reason: string): void {
    this.#subscriptions.delete(subscription);
    subscription.physicalSub?.close();
    subscription.handlers.onclose?.(reason);
  }

  async #withRelay<T>(operation: (relay: PhysicalRelay) => Promise<T>): Promise<T> {
    this.#transientOperations += 1;
    this.#cancelRelease();
    try {
      return await operation(await this.#connect());
    } finally {
      this.#transientOperations -= 1;
      if (this.#isLoginOver && this.#transientOperations === 0) this.#recycle();
      this.#scheduleRelease();
    }
  }

  #recycle(): void {
    this.#closeConnection();
    this.connectForSubscriptions();
  }

  /** Its subscriptions stay, for the next connection. */
  #closeConnection(): void {
    this.#cancelRetry();
    this.generation += 1;
    const relay = this.#connection;
    const abort = this.#connectAbort;
    this.#connection = this.#connectPromise = this.#connectAbort = undefined;
    abort?.abort("relay connection replaced");
    if (!relay) return;
    relay.onclose = null;
    relay.close();
  }

  /** Waits a moment, so that who comes in the same step finds the connection still open. */
  #scheduleRelease(): void {
    this.#cancelRelease();
    const waitMs = this.#hasLogin ? LOGIN_KEPT_FOR_MS : 0;
    this.#releaseTimer = setTimeout(() => this.#releaseIfUnused(), waitMs);
  }

  #cancelRelease(): void {
    clearTimeout(this.#releaseTimer);
    this.#releaseTimer = undefined;
  }

  #releaseIfUnused(): void {
    this.#cancelRelease();
    if (this.#subscriptions.size > 0 || this.#transientOperations > 0) return;
    this.#closeConnection();
    this.#options.onIdle();
  }
}
