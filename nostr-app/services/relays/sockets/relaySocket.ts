import type { NostrEvent } from "nostr-tools/core";
import type { Filter } from "nostr-tools/filter";
import { makeAuthEvent } from "nostr-tools/nip42";
import type { Closer, SignAuthEvent } from "../relayTypes.ts";
import { isEvent } from "../signatures/signatureVerifier.ts";
import type { DialQueue } from "./dialQueue.ts";
import { splitFilters } from "./splitFilters.ts";

const PING_INTERVAL_MS = 29_000;
const PING_TIMEOUT_MS = 20_000;
/** Some relays send their challenge only after the refusal that calls for it. */
const CHALLENGE_TIMEOUT_MS = 2000;

/** Many relays take twenty subscriptions a connection and say nothing to further ones; one place is for the ping. */
const MAX_SUBSCRIPTIONS = 19;
/** Who has waited so long for a place is sent all the same: other relays take more. */
const PLACE_TIMEOUT_MS = 5000;

/** Asks for an event that nobody has: a page can't send a socket's own pings. */
const PING_ID = "ping";
const PING = ["REQ", PING_ID, { ids: ["0".repeat(64)], limit: 1 }];

/** The connection itself has failed, not the relay refused. */
export class BrokenConnectionError extends Error {
  override name = "BrokenConnectionError";
}

/** The relay has been sent the event and may have taken it. */
export class LostAnswerError extends BrokenConnectionError {}

export interface SocketSubscriptionHandlers {
  receivedEvent?: (event: NostrEvent) => void;
  alreadyHaveEvent?: (eventId: string) => boolean;
  onevent?: (event: NostrEvent) => void;
  oneose?: () => void;
  /** The reason begins with "relay connection" when it was not the relay that ended the subscription. */
  onclose?: (reason: string) => void;
}

/** What is needed of a socket; tests hand in their own. */
export interface Socket {
  onopen: ((event: Event) => void) | null;
  onerror: ((event: Event) => void) | null;
  onclose: ((event: CloseEvent) => void) | null;
  onmessage: ((event: MessageEvent) => void) | null;
  send(data: string): void;
  close(): void;
}

export interface RelaySocketOptions {
  /** Gives the event back when it is genuine. */
  checkEvent: (event: NostrEvent) => Promise<NostrEvent | undefined>;
  dialQueue: DialQueue;
  createSocket: (url: string) => Socket;
}

interface Subscription extends SocketSubscriptionHandlers {
  /** What the relay sent comes out in the same order, however long each check takes. */
  lastStep: Promise<void>;
}

interface Question {
  answer: Promise<string>;
  /** Without an error the relay has accepted. */
  settle(message: string, error?: Error): void;
}

/** One connection to one relay: it is opened once, and when it ends it stays so. */
export class RelaySocket {
  /** Called when the connection ends by itself. */
  onclose: (() => void) | null = null;
  publishTimeout = 10_000;
  readonly #url: string;
  readonly #options: RelaySocketOptions;
  readonly #subscriptions = new Map<string, Subscription>();
  /** Those that the relay doesn't know of yet. */
  readonly #unsent = new Map<string, Filter[]>();
  readonly #questions = new Map<string, Question>();
  #socket: Socket | undefined;
  #isOpen = false;
  #serial = 0;
  #challenge = "";
  #onchallenge: (() => void) | undefined;
  #login: { sign: SignAuthEvent; attempt: Promise<string> } | undefined;
  #hasHeard = false;
  #pingTimer: ReturnType<typeof setInterval> | undefined;
  #pongTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(url: string, options: RelaySocketOptions) {
    this.#url = url;
    this.#options = options;
  }

  get connected(): boolean {
    return this.#isOpen;
  }

  /** The time counts from when it is this relay's turn to be dialled. */
  async connect(timeoutMs: number, signal: AbortSignal): Promise<void> {
    const leave = await this.#options.dialQueue.takePlace(signal);
    try {
      signal.throwIfAborted();
      await this.#open(timeoutMs, signal);
    } finally {
      leave();
    }
  }

  #open(timeoutMs: number, signal: AbortSignal): Promise<void> {
    return new Promise((resolve, reject) => {
      const socket = this.#options.createSocket(this.#url);
      this.#socket = socket;
      const settle = () => {
        clearTimeout(timer);
        signal.removeEventListener("abort", giveUp);
      };
      const fail = (reason: string) => {
        settle();
        reject(new BrokenConnectionError(reason));
        this.#end(reason);
      };
      const giveUp = () => fail(String(signal.reason));
      const timer = setTimeout(() => fail("relay connection timed out"), timeoutMs);
      signal.addEventListener("abort", giveUp);
      socket.onopen = () => {
        settle();
        this.#isOpen = true;
        this.#pingTimer = setInterval(() => this.#ping(), PING_INTERVAL_MS);
        resolve();
      };
      socket.onerror = () => fail("relay connection failed");
      socket.onclose = () => fail("relay connection closed");
      socket.onmessage = ({ data }) => this.#receive(data);
    });
  }

  close(): void {
    this.#end("relay connection closed by us");
  }

  #end(reason: string): void {
    const socket = this.#socket;
    if (!socket) return;
    this.#socket = undefined;
    this.#isOpen = false;
    socket.onopen = socket.onerror = socket.onclose = socket.onmessage = null;
    socket.close();
    clearInterval(this.#pingTimer);
    clearTimeout(this.#pongTimer);
    const subscriptions = [...this.#subscriptions.values()];
    this.#subscriptions.clear();
    this.#unsent.clear();
    for (const { settle } of [...this.#questions.values()]) settle("", new LostAnswerError(reason));
    for (const subscription of subscriptions) subscription.onclose?.(reason);
    this.onclose?.();
  }

  #send(message: unknown[]): void {
    if (!this.#isOpen) throw new BrokenConnectionError("relay connection closed");
    this.#socket?.send(JSON.stringify(message));
  }

  /** A question too long for one message goes out in parts, which count as one subscription. */
  subscribe(filters: Filter[], handlers: SocketSubscriptionHandlers): Closer {
    const questions = splitFilters(filters);
    let openCount = questions.length;
    const close = () => {
      for (const part of parts) part.close();
    };
    const parts = questions.map((question) =>
      this.#request(question, {
        ...handlers,
        oneose: () => {
          openCount -= 1;
          if (openCount === 0) handlers.oneose?.();
        },
        onclose: (reason) => {
          if (openCount < 0) return;
          openCount = -1;
          close();
          handlers.onclose?.(reason);
        },
      }),
    );
    return { close };
  }

  #request(filters: Filter[], handlers: SocketSubscriptionHandlers): Closer {
    this.#serial += 1;
    const id = `sub:${this.#serial}`;
    this.#subscriptions.set(id, { ...handlers, lastStep: Promise.resolve() });
    this.#unsent.set(id, filters);
    this.#fillPlaces();
    if (this.#unsent.has(id)) setTimeout(() => this.#sendRequest(id), PLACE_TIMEOUT_MS);
    return {
      close: () => {
        if (!this.#subscriptions.delete(id)) return;
        if (!this.#unsent.delete(id)) this.#send(["CLOSE", id]);
        this.#fillPlaces();
      },
    };
  }

  #sendRequest(id: string): void {
    const filters = this.#unsent.get(id);
    if (!filters) return;
    this.#unsent.delete(id);
    this.#send(["REQ", id, ...filters]);
  }

  #fillPlaces(): void {
    for (const id of this.#unsent.keys()) {
      if (this.#subscriptions.size - this.#unsent.size >= MAX_SUBSCRIPTIONS) return;
      this.#sendRequest(id);
    }
  }

  /** Resolves to what the relay says to the event. */
  async publish(event: NostrEvent): Promise<string> {
    return this.#ask("EVENT", event, "publish timed out");
  }

  /** Several that need the same login share it. */
  async auth(sign: SignAuthEvent): Promise<string> {
    if (this.#login?.sign === sign) return this.#login.attempt;
    const login = { sign, attempt: this.#logIn(sign) };
    this.#login = login;
    try {
      return await login.attempt;
    } finally {
      if (this.#login === login) this.#login = undefined;
    }
  }

  async #logIn(sign: SignAuthEvent): Promise<string> {
    const challenge = this.#challenge || (await this.#awaitChallenge());
    const event = await sign(makeAuthEvent(this.#url, challenge));
    return this.#ask("AUTH", event, "auth timed out");
  }

  #awaitChallenge(): Promise<string> {
    return new Promise((resolve, reject) => {
      const fail = () => reject(new Error("the relay asked for a login without a challenge"));
      const timer = setTimeout(fail, CHALLENGE_TIMEOUT_MS);
      this.#onchallenge = () => {
        clearTimeout(timer);
        resolve(this.#challenge);
      };
    });
  }

  async #ask(type: "EVENT" | "AUTH", event: NostrEvent, timeoutReason: string): Promise<string> {
    const asked = this.#questions.get(event.id);
    if (asked) return asked.answer;
    this.#send([type, event]);
    let settle: Question["settle"] = () => {};
    const answer = new Promise<string>((resolve, reject) => {
      const timer = setTimeout(() => settle("", new LostAnswerError(timeoutReason)), this.publishTimeout);
      settle = (message, error) => {
        clearTimeout(timer);
        this.#questions.delete(event.id);
        if (error) reject(error);
        else resolve(message);
      };
    });
    this.#questions.set(event.id, { answer, settle });
    return answer;
  }

  #ping(): void {
    if (!this.#hasHeard) {
      this.#send(PING);
      this.#pongTimer ??= setTimeout(() => this.#end("relay connection timed out"), PING_TIMEOUT_MS);
    }
    this.#hasHeard = false;
  }

  #receive(data: unknown): void {
    this.#hasHeard = true;
    clearTimeout(this.#pongTimer);
    this.#pongTimer = undefined;
    let message: unknown;
    try {
      message = JSON.parse(String(data));
    } catch {
      return;
    }
    if (!Array.isArray(message)) return;
    const [type, id, value, reason]: unknown[] = message;
    if (typeof id !== "string") return;
    if (type === "OK") {
      const text = typeof reason === "string" ? reason : "";
      // Some relays refuse what they have already, after a lost answer for instance.
      const isAccepted = value === true || text.startsWith("duplicate:");
      this.#questions.get(id)?.settle(text, isAccepted ? undefined : new Error(text || "refused"));
    } else if (type === "AUTH") {
      this.#challenge = id;
      this.#onchallenge?.();
    } else if (id === PING_ID) {
      if (type === "EOSE") this.#send(["CLOSE", PING_ID]);
    } else {
      const subscription = this.#subscriptions.get(id);
      if (subscription) this.#receiveFor(id, subscription, type, value);
    }
  }

  #receiveFor(id: string, subscription: Subscription, type: unknown, value: unknown): void {
    const { receivedEvent, alreadyHaveEvent, onevent, oneose, onclose } = subscription;
    const inTurn = (step: () => void | Promise<void>) => {
      subscription.lastStep = subscription.lastStep
        .then(() => (this.#subscriptions.get(id) === subscription ? step() : undefined))
        .catch((error: unknown) => console.error("[relays] a message was not handled:", this.#url, error));
    };
    if (type === "EVENT" && isEvent(value)) {
      if (alreadyHaveEvent?.(value.id)) {
        receivedEvent?.(value);
        return;
      }
      const check = this.#options.checkEvent(value);
      inTurn(async () => {
        const event = await check;
        if (!event || this.#subscriptions.get(id) !== subscription) return;
        receivedEvent?.(event);
        onevent?.(event);
      });
    } else if (type === "EOSE") {
      inTurn(() => oneose?.());
    } else if (type === "CLOSED") {
      inTurn(() => {
        this.#subscriptions.delete(id);
        this.#fillPlaces();
        onclose?.(typeof value === "string" ? value : "");
      });
    }
  }
}
