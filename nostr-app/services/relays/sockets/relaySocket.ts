import type { NostrEvent } from "nostr-tools/core";
import type { Filter } from "nostr-tools/filter";
import { makeAuthEvent } from "nostr-tools/nip42";
import { MAX_MESSAGE_LENGTH } from "../connectionLimits.ts";
import { readReason } from "../readReason.ts";
import type { Closer, SignAuthEvent } from "../relayTypes.ts";
import type { DialQueue } from "./dialQueue.ts";
import { LARGE_EVENT_BYTES, TooLargeError } from "./eventSize.ts";
import { type RelayLimits, RelayRequests, type SocketSubscriptionHandlers } from "./relayRequests.ts";

const PING_INTERVAL_MS = 29_000;
const PING_TIMEOUT_MS = 20_000;
/** Some relays send their challenge only after the refusal that calls for it. */
const CHALLENGE_TIMEOUT_MS = 2000;

/** Asks for an event that nobody has: a page can't send a socket's own pings. */
const PING_ID = "ping";
const PING = ["REQ", PING_ID, { ids: ["0".repeat(64)], limit: 1 }];

/** The connection itself has failed, not the relay refused. */
export class BrokenConnectionError extends Error {
  override name = "BrokenConnectionError";
}

/** The relay has been sent the event and may have taken it. */
export class LostAnswerError extends BrokenConnectionError {}

/** It has said other things meanwhile, so the connection is as good as any. */
export class UnansweredError extends LostAnswerError {}

/** By then a relay that is there has said something. */
const CHECK_AFTER_MS = 4000;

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
  /** Whether somebody reads there by now, and not only publishes. */
  isRead: () => boolean;
  createSocket: (url: string) => Socket;
  /** What the relay takes, as far as that is known. */
  getLimits: (subscriptionCount: number) => RelayLimits;
}

interface Question {
  answer: Promise<string>;
  /** Bytes. */
  size: number;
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
  readonly #requests: RelayRequests;
  readonly #questions = new Map<string, Question>();
  #socket: Socket | undefined;
  #isOpen = false;
  #challenge = "";
  #isLoggedIn = false;
  #onchallenge: (() => void) | undefined;
  #login: { sign: SignAuthEvent; attempt: Promise<string> } | undefined;
  #hasHeard = false;
  #heardCount = 0;
  #pingTimer: ReturnType<typeof setInterval> | undefined;
  #pongTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(url: string, options: RelaySocketOptions) {
    this.#url = url;
    this.#options = options;
    this.#requests = new RelayRequests({
      url,
      ...options,
      send: (message) => this.#send(message),
      onflood: () => this.#end("relay connection flooded"),
    });
  }

  get connected(): boolean {
    return this.#isOpen;
  }

  get wantsLogin(): boolean {
    return this.#challenge !== "" && !this.#isLoggedIn;
  }

  /** The time counts from when it is this relay's turn to be dialled. */
  async connect(timeoutMs: number, signal: AbortSignal): Promise<void> {
    const leave = await this.#options.dialQueue.takePlace(signal, this.#options.isRead);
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
    for (const { settle, size } of [...this.#questions.values()]) {
      const cause = size > LARGE_EVENT_BYTES ? new TooLargeError(size) : undefined;
      settle("", new LostAnswerError(cause?.message ?? reason, { cause }));
    }
    this.#requests.end(reason);
    this.onclose?.();
  }

  #send(message: unknown[]): void {
    if (!this.#isOpen) throw new BrokenConnectionError("relay connection closed");
    this.#socket?.send(JSON.stringify(message));
  }

  subscribe(filters: Filter[], handlers: SocketSubscriptionHandlers): Closer {
    return this.#requests.subscribe(filters, handlers);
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
    const answer = await this.#ask("AUTH", event, "auth timed out");
    this.#isLoggedIn = true;
    return answer;
  }

  #awaitChallenge(): Promise<string> {
    return new Promise((resolve, reject) => {
      const fail = () => reject(new BrokenConnectionError("the relay asked for a login without a challenge"));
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
    const message = [type, event];
    const size = new TextEncoder().encode(JSON.stringify(message)).length;
    if (size > this.#options.getLimits(0).maxEventLength) throw new TooLargeError(size);
    const heardBefore = this.#heardCount;
    const isHeard = () => this.#heardCount > heardBefore;
    this.#send(message);
    let settle: Question["settle"] = () => {};
    const answer = new Promise<string>((resolve, reject) => {
      const checkTimer = setTimeout(() => {
        if (isHeard()) return;
        // Some relays lose what comes in the first moment of a connection.
        if (heardBefore === 0) this.#send(message);
        this.#send(PING);
      }, CHECK_AFTER_MS);
      const timer = setTimeout(() => {
        const Unheard = isHeard() ? UnansweredError : LostAnswerError;
        settle("", new Unheard(timeoutReason));
      }, this.publishTimeout);
      settle = (text, error) => {
        clearTimeout(checkTimer);
        clearTimeout(timer);
        this.#questions.delete(event.id);
        if (error) reject(error);
        else resolve(text);
      };
    });
    this.#questions.set(event.id, { answer, settle, size });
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
    // An answer that lacks it would count as whole.
    if (String(data).length > MAX_MESSAGE_LENGTH) {
      this.#end("relay connection flooded");
      return;
    }
    const isPinging = this.#pongTimer !== undefined;
    this.#hasHeard = true;
    this.#heardCount += 1;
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
      const text = readReason(reason);
      // Some relays refuse what they have already, after a lost answer for instance, or a newer version of it.
      const isAccepted = value === true || /^(duplicate|replaced):/.test(text);
      this.#questions.get(id)?.settle(text, isAccepted ? undefined : new Error(text || "refused"));
    } else if (type === "AUTH") {
      this.#challenge = id;
      this.#onchallenge?.();
    } else if (type === "NOTICE") {
      this.#requests.receiveNotice(id, this.#questions.size > 0 || isPinging);
    } else if (id === PING_ID) {
      if (type === "EOSE") this.#send(["CLOSE", PING_ID]);
    } else {
      this.#requests.receive(id, type, value);
    }
  }
}
