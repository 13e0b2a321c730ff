/*
 * Holds the state of one practice relay that all its connections share: events, members, open
 * sessions, the behaviour in force and a record of what clients sent. An event that is published
 * goes into the store first and, if it was stored or is passing, on to the sessions and then the
 * listeners. Sessions read `behaviour` anew as they work, so a change shows on connections that
 * are already open. `reset` brings back the described behaviour and the seeded events.
 */
import type { Event } from "nostr-tools/core";
import type { RelayBehaviour, SeenMessage } from "../control.ts";
import { createKey, getPublicKey } from "../signing.ts";
import { EventStore } from "./eventStore.ts";
import { Membership } from "./membership.ts";
import type { RelaySession } from "./relaySession.ts";

const MAX_SEEN = 20_000;
const ANSWER_KEPT_FOR_MS = 1000;

/**
 * Descriptions and tests name only what differs from this. `null` switches a limit or a refusal
 * off, except that `maxSubscriptions` then falls back to the session's own 20.
 */
export const ORDINARY_BEHAVIOUR: RelayBehaviour = {
  demandsAuth: false,
  concealsMessages: false,
  reservesMessages: false,
  greetsWithChallenge: false,
  admitsMembersOnly: false,
  searches: false,
  ranks: false,
  refusedKinds: [],
  maxSecondsAhead: null,
  maxLimit: 500,
  maxSubscriptions: null,
  knowsCapitalTags: true,
  refusesByNotice: false,
  appliesFirstLimit: false,
  lostFirstMessages: 0,
  maxEventsPerMinute: null,
  maxRequestsAtOnce: null,
  maxFilterValues: null,
  maxEventSize: null,
  maxSecondsBehind: null,
  demandsAuthToPublish: false,
  servedKinds: null,
  hidesInformation: false,
  endsEarly: false,
  ignoresDeletions: false,
  worksInSeconds: false,
  callsStrangersRestricted: false,
  delayMs: 0,
  keepsPassingEvents: false,
  dropsAfterMs: null,
  refusesConnections: false,
  closesAtOnce: false,
  isSilent: false,
  neverEnds: false,
  isForgetful: false,
  lostAnswers: 0,
  refusesEvents: null,
  closesRequests: null,
  forges: false,
  strays: false,
};

export interface RelayDescription {
  /** The first part of its host name. */
  name: string;
  title: string;
  description: string;
  behaviour: Partial<RelayBehaviour>;
  /** Further members of its information document. */
  information?: Record<string, unknown>;
}

/** The key that a relay signs with. */
export const getRelayKey = (name: string): Uint8Array => createKey(`relay ${name}`);

export class PracticeRelay {
  readonly description: RelayDescription;
  readonly store = new EventStore();
  readonly sessions = new Set<RelaySession>();
  readonly pubkey: string;
  behaviour: RelayBehaviour;
  membership: Membership;
  readonly #listeners = new Set<(event: Event) => void>();
  /**
   * Kept apart from the store, so that a reset can fill it again after clearing.
   */
  readonly #seeded: Event[] = [];
  readonly #answers = new Map<string, Event[]>();
  /**
   * Oldest first, and at most `MAX_SEEN` long.
   */
  #seen: SeenMessage[] = [];
  #requestDebt = 0;
  #requestedAtMs = 0;
  #connections = 0;

  constructor(description: RelayDescription) {
    this.description = description;
    this.pubkey = getPublicKey(getRelayKey(description.name));
    // A fresh copy, so that changes to the behaviour leave the shared defaults and the description
    // as they are.
    this.behaviour = { ...ORDINARY_BEHAVIOUR, ...description.behaviour };
    this.membership = this.#createMembership();
  }

  #createMembership(): Membership {
    // Lists go through `publish`, so that a new one is stored and reaches open subscriptions like
    // any other event.
    return new Membership(getRelayKey(this.description.name), (event) => this.publish(event));
  }

  /** Adds what the relay holds from the start, and again after a reset. */
  seed(events: Event[]): void {
    this.#seeded.push(...events);
    this.#fill(events);
  }

  /**
   * Puts events straight into the store without telling sessions or listeners. Among several lists
   * of members the last one holds, as each replaces the one before.
   */
  #fill(events: Event[]): void {
    for (const event of events) {
      this.store.put(event);
      this.membership.readList(event);
    }
  }

  reset(): void {
    this.drop();
    this.behaviour = { ...ORDINARY_BEHAVIOUR, ...this.description.behaviour };
    // Must come before the filling, which reads the list of members into this new object. Invite
    // codes of the old one are gone.
    this.membership = this.#createMembership();
    this.store.clear();
    this.#fill(this.#seeded);
    this.#seen = [];
  }

  drop(): void {
    for (const session of this.sessions) session.drop();
  }

  /** Tells a service of this network about every event that comes, until the returned function is called. */
  listen(listener: (event: Event) => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  /** Stores an event and sends it to who waits for it. */
  publish(event: Event) {
    const { keepsPassingEvents, ignoresDeletions, worksInSeconds } = this.behaviour;
    // Two versions of an event within one second: the later one is dropped, and the session still
    // tells its sender that all is well.
    if (worksInSeconds && this.store.findVersion(event)?.created_at === event.created_at) return "dropped";
    const result = this.store.put(event, keepsPassingEvents, ignoresDeletions);
    if (result === "stored" || result === "passing") {
      for (const session of this.sessions) session.pass(event);
      for (const listener of this.#listeners) listener(event);
    }
    return result;
  }

  /** What it finds for a question, or has found just now. */
  answer(question: string, find: () => Event[]): Event[] {
    // With `worksInSeconds`, the same question gets the same list for a second, even if events
    // have come since. The list is shared, so callers must copy it before they change it.
    if (!this.behaviour.worksInSeconds) return find();
    const known = this.#answers.get(question);
    if (known) return known;
    const events = find();
    this.#answers.set(question, events);
    // `unref` lets the process end without waiting for this timer.
    setTimeout(() => this.#answers.delete(question), ANSWER_KEPT_FOR_MS).unref();
    return events;
  }

  /** Who asks too often is refused on every connection. */
  isAskedTooOften(): boolean {
    const { maxRequestsAtOnce } = this.behaviour;
    if (maxRequestsAtOnce === null) return false;
    const nowMs = Date.now();
    // The debt is paid off at a fifth of the maximum each minute. With a maximum of 10, ten
    // requests pass at once, the next is refused, and one more is free after 30 seconds. Before
    // the first request the time is 0, which pays off everything.
    const paid = ((nowMs - this.#requestedAtMs) / 60_000) * (maxRequestsAtOnce / 5);
    this.#requestDebt = Math.max(0, this.#requestDebt - paid);
    this.#requestedAtMs = nowMs;
    if (this.#requestDebt + 1 > maxRequestsAtOnce) return true;
    // Only requests that are let through add to the debt; a refused one doesn't.
    this.#requestDebt += 1;
    return false;
  }

  nextConnection(): number {
    return ++this.#connections;
  }
  see(message: SeenMessage): void {
    this.#seen.push(message);
    if (this.#seen.length > MAX_SEEN) this.#seen.shift();
  }
  /**
   * Hands over the record and starts a new one, so each message is given out once.
   */
  takeSeen(): SeenMessage[] {
    const seen = this.#seen;
    this.#seen = [];
    return seen;
  }

  /** The document in which the relay describes itself; the icon lies at the same host. */
  getInformation(host: string): Record<string, unknown> {
    // `information` is spread last below and so wins over the members before it: a description
    // with its own `pubkey` changes that one, while `self` stays the relay's key.
    const { title, description, information } = this.description;
    const { behaviour } = this;
    return {
      name: title,
      description,
      icon: `http://${host}/favicon.svg`,
      pubkey: this.pubkey,
      self: this.pubkey,
      supported_nips: [
        ...[1, 2, 4, 9, 11, 17, 40, 42],
        ...(behaviour.admitsMembersOnly ? [43] : []),
        45,
        ...(behaviour.searches ? [50] : []),
        70,
      ],
      software: "https://corvane.example/practice-relay",
      version: "1.0.0",
      limitation: {
        max_limit: behaviour.maxLimit,
        auth_required: behaviour.demandsAuth,
        restricted_writes: behaviour.admitsMembersOnly || behaviour.refusedKinds.length > 0,
        ...(behaviour.maxSubscriptions === null ? {} : { max_subscriptions: behaviour.maxSubscriptions }),
        ...(behaviour.maxEventSize === null ? {} : { max_message_length: behaviour.maxEventSize }),
        ...(behaviour.maxSecondsAhead === null ? {} : { created_at_upper_limit: behaviour.maxSecondsAhead }),
      },
      ...information,
    };
  }
}
