import type { NostrEvent } from "nostr-tools/core";
import type { Filter } from "nostr-tools/filter";
import { limitRunning } from "../../util/limitRunning.ts";
import { cutReason, readReason } from "../readReason.ts";
import type { Closer } from "../relayTypes.ts";
import { isEvent } from "../signatures/signatureVerifier.ts";
import { hasCapitalTag, type QuestionLimits, splitFilters } from "./splitFilters.ts";

/** A greeting is a notice, too: what the relay may mean counts as refused when nothing else has come by then. */
const NOTICE_GRACE_MS = 2000;
const REFUSAL = /error|invalid|bad|un(supported|known|recogni)|not support/i;
const NO_PLACE = /(too many|max).*(\breqs?\b|subscription)/i;

/** Some relays lose what comes in the first moment of a connection. */
const ASK_AGAIN_AFTER_MS = 4000;
/** A subscription that the relay hasn't answered by then may give way to others. */
const ANSWER_TIMEOUT_MS = 10_000;

/** Of one relay at a time: whoever sends thousands of events must not hold up the others' few. */
const MAX_CHECKS = 256;
/** No questions bring as many at once. The memory would hold all that a relay sends faster than it can be checked. */
const MAX_WAITING_EVENTS = 20_000;

export interface SocketSubscriptionHandlers {
  receivedEvent?: (event: NostrEvent) => void;
  alreadyHaveEvent?: (eventId: string) => boolean;
  onevent?: (event: NostrEvent) => void;
  /** `isAnswer` is false when the relay has refused to answer. Called again after `onresume`. */
  oneose?: (isAnswer: boolean) => void;
  /** It had made room for other questions, and goes on; what came meanwhile is missing. */
  onresume?: () => void;
  /** The reason begins with "relay connection" when it was not the relay that ended the subscription. */
  onclose?: (reason: string) => void;
}

export interface RelayLimits extends QuestionLimits {
  /** On one connection. */
  maxSubscriptions: number;
  /** Bytes of a message with an event, which can't go in parts. */
  maxEventLength: number;
  /** Events that it sends to one question. */
  maxLimit: number;
}

interface Request extends SocketSubscriptionHandlers {
  filters: Filter[];
  /** Part of the question that many relays don't understand. They tell so by a notice, if at all. */
  rarity: "tags" | "search" | undefined;
  /** A refused one may still bring something, but nobody counts on it. */
  state: "waiting" | "asked" | "answered" | "refused";
  /** To a question that nobody had asked before. It waits until there is a place again. */
  hasGivenWay: boolean;
  /** Rises from one to the next that was asked. */
  place: number;
  isHeard: boolean;
  /** What the relay sent comes out in the same order, however long each check takes. */
  lastStep: Promise<void>;
}

function findRarity(filters: Filter[]): Request["rarity"] {
  if (filters.some(({ search }) => search !== undefined)) return "search";
  return filters.some(hasCapitalTag) ? "tags" : undefined;
}

export interface RelayRequestsDeps {
  url: string;
  send: (message: unknown[]) => void;
  getLimits: (subscriptionCount: number) => RelayLimits;
  /** Gives the event back when it is genuine. */
  checkEvent: (event: NostrEvent) => Promise<NostrEvent | undefined>;
  /** Called when the relay sends more than can be checked. */
  onflood: () => void;
}

/** The subscriptions on one connection: never more than the relay takes. The others wait in line. */
export class RelayRequests {
  readonly #deps: RelayRequestsDeps;
  readonly #requests = new Map<string, Request>();
  /** What this relay has shown of the questions that many don't understand. */
  readonly #understands = new Map<Request["rarity"], boolean>();
  /** Fewer than it names, when it has said so. */
  #placeCount = Number.POSITIVE_INFINITY;
  #serial = 0;
  #askedCount = 0;
  /** The place of the last one that the relay has said something to. */
  #heardPlace = 0;
  #waitingEventCount = 0;
  readonly #check = limitRunning(MAX_CHECKS, async (event: NostrEvent, isWanted: () => boolean) => {
    this.#waitingEventCount -= 1;
    return isWanted() ? this.#deps.checkEvent(event) : undefined;
  });

  constructor(deps: RelayRequestsDeps) {
    this.#deps = deps;
  }

  /** A question that the relay takes only in parts counts as one subscription. */
  subscribe(filters: Filter[], handlers: SocketSubscriptionHandlers): Closer {
    const questions = splitFilters(filters, this.#deps.getLimits(this.#requests.size));
    const unanswered = new Set(questions);
    let hasAnswer = false;
    let isOver = false;
    const close = () => {
      isOver = true;
      for (const part of parts) part.close();
    };
    function finish(question: Filter[], isAnswer: boolean): void {
      hasAnswer ||= isAnswer;
      if (unanswered.delete(question) && unanswered.size === 0) handlers.oneose?.(hasAnswer);
    }
    const parts = questions.map((question) =>
      this.#add(question, {
        ...handlers,
        oneose: (isAnswer) => finish(question, isAnswer),
        onresume: () => {
          unanswered.add(question);
          handlers.onresume?.();
        },
        onclose: (reason) => {
          if (isOver) return;
          // The rest of the question is one that every relay understands.
          const isRest = questions.length > 1 && question.some(hasCapitalTag);
          if (isRest && !/^(relay connection|auth-required)/.test(reason)) return finish(question, false);
          close();
          handlers.onclose?.(reason);
        },
      }),
    );
    return { close };
  }

  #add(filters: Filter[], handlers: SocketSubscriptionHandlers): Closer {
    this.#serial += 1;
    const id = `sub:${this.#serial}`;
    const request: Request = {
      ...handlers,
      filters,
      rarity: findRarity(filters),
      state: "waiting",
      hasGivenWay: false,
      place: 0,
      isHeard: false,
      lastStep: Promise.resolve(),
    };
    this.#requests.set(id, request);
    this.#fillPlaces();
    return {
      close: () => {
        if (this.#requests.get(id) !== request) return;
        this.#requests.delete(id);
        if (request.state !== "waiting") this.#deps.send(["CLOSE", id]);
        this.#fillPlaces();
      },
    };
  }

  #list(...states: Request["state"][]): [id: string, request: Request][] {
    return [...this.#requests].filter(([, { state }]) => states.includes(state));
  }

  /** One place is for the ping. */
  #countFreePlaces(): number {
    const openCount = this.#list("asked", "answered").length;
    const { maxSubscriptions } = this.#deps.getLimits(openCount);
    return Math.max(1, Math.min(maxSubscriptions - 1, this.#placeCount)) - openCount;
  }

  #fillPlaces(): void {
    for (const [id, request] of this.#list("waiting")) {
      // Who is told of something may ask more meanwhile.
      if (request.state !== "waiting" || (request.rarity && !this.#mayAsk(id, request))) continue;
      if (this.#countFreePlaces() <= 0 && (request.hasGivenWay || !this.#makeRoom())) continue;
      this.#ask(id, request);
    }
  }

  #ask(id: string, request: Request): void {
    request.state = "asked";
    const message = ["REQ", id, ...request.filters];
    this.#deps.send(message);
    this.#askedCount += 1;
    request.place = this.#askedCount;
    if (this.#heardPlace === 0) {
      setTimeout(() => {
        const isOpen = this.#requests.get(id) === request && request.state === "asked" && !request.isHeard;
        // On a slow line the answers only take their time, one after the other.
        const isLost = this.#heardPlace === 0 || this.#heardPlace > request.place;
        if (isOpen && isLost) this.#deps.send(message);
      }, ASK_AGAIN_AFTER_MS);
    }
    setTimeout(() => {
      if (request.state !== "asked") return;
      request.state = "answered";
      this.#fillPlaces();
    }, ANSWER_TIMEOUT_MS);
    if (!request.hasGivenWay) return;
    request.hasGivenWay = false;
    request.onresume?.();
  }

  #withdraw(id: string, request: Request): void {
    this.#deps.send(["CLOSE", id]);
    request.state = "waiting";
  }

  /** Until the relay has shown that it understands such questions they go one by one, so that it is clear what it refuses. */
  #mayAsk(id: string, request: Request): boolean {
    const { rarity } = request;
    const isUnderstood = this.#understands.get(rarity);
    if (isUnderstood === false) this.#refuse(id, request);
    return isUnderstood ?? !this.#list("asked").some(([, other]) => other.rarity === rarity);
  }

  /** When all places are held by subscriptions that only wait for news, the latest gives way for a while. */
  #makeRoom(): boolean {
    const latest = this.#list("asked").length === 0 && this.#list("answered").at(-1);
    if (!latest) return false;
    const [id, request] = latest;
    this.#withdraw(id, request);
    request.hasGivenWay = true;
    return true;
  }

  #inTurn(id: string, request: Request, step: () => void | Promise<void>): void {
    request.lastStep = request.lastStep
      .then(() => (this.#requests.get(id) === request ? step() : undefined))
      .catch((error: unknown) => {
        console.error("[relays] a message was not handled:", this.#deps.url, error);
      });
  }

  #refuse(id: string, request: Request): void {
    request.state = "refused";
    this.#inTurn(id, request, () => request.oneose?.(false));
  }

  #takeSign(request: Request): void {
    if (request.rarity) this.#understands.set(request.rarity, true);
  }

  /** What the relay says to one question. */
  receive(id: string, type: unknown, value: unknown): void {
    const request = this.#requests.get(id);
    if (!request || request.state === "waiting") return;
    request.isHeard = true;
    this.#heardPlace = Math.max(this.#heardPlace, request.place);
    const { receivedEvent, alreadyHaveEvent, onevent, oneose } = request;
    if (type === "EVENT" && isEvent(value)) {
      this.#takeSign(request);
      if (alreadyHaveEvent?.(value.id)) {
        receivedEvent?.(value);
        return;
      }
      this.#waitingEventCount += 1;
      const check = this.#check(value, () => this.#requests.get(id) === request);
      if (this.#waitingEventCount > MAX_WAITING_EVENTS) this.#deps.onflood();
      this.#inTurn(id, request, async () => {
        const event = await check;
        if (!event || this.#requests.get(id) !== request) return;
        receivedEvent?.(event);
        onevent?.(event);
      });
    } else if (type === "EOSE") {
      this.#takeSign(request);
      request.state = "answered";
      this.#inTurn(id, request, () => {
        oneose?.(true);
        this.#fillPlaces();
      });
    } else if (type === "CLOSED") {
      const reason = readReason(value);
      if (NO_PLACE.test(reason) && this.#giveBackPlace(id, request)) return;
      this.#close(id, request, reason);
    }
  }

  #close(id: string, request: Request, reason: string): void {
    this.#inTurn(id, request, () => {
      this.#requests.delete(id);
      this.#fillPlaces();
      request.onclose?.(reason);
    });
  }

  /** The relay takes no more than the others. Without any others it means something else. */
  #giveBackPlace(id: string, request: Request): boolean {
    const otherCount = this.#list("asked", "answered").length - 1;
    if (otherCount <= 0) return false;
    this.#placeCount = otherCount;
    this.#withdraw(id, request);
    this.#fillPlaces();
    return true;
  }

  /** A notice names no question. `isAboutOther` says that it may be about something else that was sent. */
  receiveNotice(notice: string, isAboutOther: boolean): void {
    const text = cutReason(notice);
    const asked = this.#list("asked");
    // Relays keep what came first.
    const latest = asked.toSorted(([, one], [, other]) => one.place - other.place).at(-1);
    if (latest && NO_PLACE.test(text) && this.#giveBackPlace(...latest)) return;
    const reason = readReason(text);
    if (reason.startsWith("auth-required") && !isAboutOther) {
      setTimeout(() => {
        for (const [id, request] of asked) if (!request.isHeard) this.#close(id, request, reason);
      }, NOTICE_GRACE_MS);
      return;
    }
    const isRefusal = REFUSAL.test(text);
    const rare = isRefusal ? asked.filter(([, { rarity }]) => rarity) : [];
    const [meant, ...others] = rare.length > 0 ? rare : asked;
    if (!meant || others.length > 0 || isAboutOther) return;
    const [id, request] = meant;
    setTimeout(
      () => {
        if (this.#requests.get(id) !== request || request.state !== "asked") return;
        if (isRefusal && request.rarity) this.#understands.set(request.rarity, false);
        this.#refuse(id, request);
        this.#fillPlaces();
      },
      isRefusal ? 0 : NOTICE_GRACE_MS,
    );
  }

  end(reason: string): void {
    const requests = [...this.#requests.values()];
    this.#requests.clear();
    for (const { onclose } of requests) onclose?.(reason);
  }
}
