/*
 * Speaks the relay's side of the protocol on one WebSocket. A text that comes in is read, recorded
 * and handed on by its type: requests are checked for faults, then for permission, and then
 * answered from the store; events are judged and then published. Later events arrive from the
 * relay through `pass` and go to the subscriptions that want them. Logins add to a set of proven
 * pubkeys, on which most permissions rest. All answers leave through `send`, where delay and
 * silence are applied.
 */
import { randomUUID } from "node:crypto";
import type { Event } from "nostr-tools/core";
import { type Filter, matchFilter } from "nostr-tools/filter";
import type { WebSocket } from "ws";
import { verifyEvent } from "../signing.ts";
import { matchesSearch, type PutResult } from "./eventStore.ts";
import { createStray, forgeEvents } from "./hostility.ts";
import { INVITE_CODE, MEMBER_LIST } from "./membership.ts";
import { MessageError, readMessage } from "./messages.ts";
import { rankNotes } from "./ranking.ts";
import type { PracticeRelay } from "./relay.ts";

const AUTHENTICATION = 22242;
const GIFT_WRAP = 1059;
const MAX_AUTH_AGE_SECONDS = 600;
/** On one connection, as with most relays. */
const DEFAULT_MAX_SUBSCRIPTIONS = 20;

/**
 * What the sender hears for each outcome of the store. "dropped" sounds like success, so a client
 * can't tell that its event is missing.
 */
const ANSWERS: Record<PutResult, { isAccepted: boolean; reason: string }> = {
  stored: { isAccepted: true, reason: "" },
  passing: { isAccepted: true, reason: "" },
  duplicate: { isAccepted: true, reason: "duplicate: already have this event" },
  replaced: { isAccepted: false, reason: "replaced: have newer event" },
  dropped: { isAccepted: true, reason: "" },
  deleted: { isAccepted: false, reason: "blocked: its author has deleted this event" },
  expired: { isAccepted: false, reason: "invalid: this event has expired" },
};

const refuse = (reason: string) => ({ isAccepted: false, reason });
const getTag = (event: Event, name: string) => event.tags.find((tag) => tag[0] === name)?.[1];

/**
 * The host with its port, to be compared with the Host header. A missing or broken address gives
 * undefined, which equals no host.
 */
function getHost(url: string | undefined): string | undefined {
  return url && URL.canParse(url) ? new URL(url).host : undefined;
}

/** One connection to a relay: its subscriptions, and who has proven to be at its other end. */
export class RelaySession {
  readonly #relay: PracticeRelay;
  readonly #socket: WebSocket;
  readonly #host: string;
  readonly #connection: number;
  readonly #subscriptions = new Map<string, Filter[]>();
  /**
   * Several people can log in on one connection; each login adds a key and none is taken away.
   */
  readonly #pubkeys = new Set<string>();
  readonly #challenge = randomUUID();
  readonly #timers = new Set<NodeJS.Timeout>();
  #isChallenged = false;
  #receivedCount = 0;
  readonly #publishedAtMs: number[] = [];

  constructor(relay: PracticeRelay, socket: WebSocket, host: string) {
    this.#relay = relay;
    this.#socket = socket;
    this.#host = host;
    this.#connection = relay.nextConnection();
    relay.sessions.add(this);
    socket.on("message", (data) => this.#receive(data.toString()));
    // A closing connection takes itself off the relay and stops its timers, so that no delayed
    // message is sent to a closed socket.
    socket.on("close", () => {
      relay.sessions.delete(this);
      for (const timer of this.#timers) clearTimeout(timer);
    });
    socket.on("error", () => socket.terminate());
    const { dropsAfterMs, demandsAuth, concealsMessages, greetsWithChallenge, reservesMessages } =
      relay.behaviour;
    // Read once, when the connection opens; a later change affects new connections only.
    if (dropsAfterMs !== null) this.#later(() => this.drop(), dropsAfterMs);
    const isGreeting = demandsAuth || concealsMessages || greetsWithChallenge;
    // A relay that reserves messages doesn't greet; it sends its challenge after the first refusal
    // that calls for a login.
    if (isGreeting && !reservesMessages) this.#sendChallenge();
  }

  /**
   * Timers are remembered so that closing the connection can clear them, and forgotten once they
   * have run.
   */
  #later(work: () => void, delayMs: number): void {
    const timer = setTimeout(() => {
      this.#timers.delete(timer);
      work();
    }, delayMs);
    this.#timers.add(timer);
  }

  drop(): void {
    this.#socket.terminate();
  }

  send(message: unknown[]): void {
    const { delayMs, isSilent } = this.#relay.behaviour;
    if (isSilent) return;
    // Turned into text now and not after the delay, so it shows the message as it was when sent.
    const text = JSON.stringify(message);
    if (delayMs > 0) this.#later(() => this.#socket.send(text), delayMs);
    else this.#socket.send(text);
  }

  #sendChallenge(): void {
    // One challenge for the whole connection: it is sent at most once and stays valid for further
    // logins.
    if (this.#isChallenged) return;
    this.#isChallenged = true;
    this.send(["AUTH", this.#challenge]);
  }

  /** Passes on an event that has just come, if this connection waits for it. */
  pass(event: Event): void {
    if (!this.#mayRead(event)) return;
    for (const [id, filters] of this.#subscriptions) {
      // `matchFilter` pays no heed to `search`, so that is checked separately. An event that fits
      // several filters of a subscription is still sent once.
      const isWanted = filters.some((filter) => matchFilter(filter, event) && matchesSearch(filter, event));
      if (isWanted) this.send(["EVENT", id, event]);
    }
  }

  /** Where people must say who they are, messages go to their addressees alone. */
  #mayRead(event: Event): boolean {
    const { demandsAuth, concealsMessages, reservesMessages } = this.#relay.behaviour;
    // Only gift wraps are held back, and only under one of these three behaviours. A "p" tag must
    // name a proven key; having signed the wrap isn't enough.
    if (event.kind !== GIFT_WRAP || !(demandsAuth || concealsMessages || reservesMessages)) return true;
    return event.tags.some(
      ([name, value]) => name === "p" && value !== undefined && this.#pubkeys.has(value),
    );
  }

  #receive(text: string): void {
    const { isSilent, lostFirstMessages } = this.#relay.behaviour;
    this.#receivedCount += 1;
    // With `lostFirstMessages` at 1, the first message (1 <= 1) vanishes and the second (2 <= 1 is
    // false) is read. Lost messages aren't recorded either.
    if (isSilent || this.#receivedCount <= lostFirstMessages) return;
    try {
      const message = readMessage(text);
      // Parsed once more to record the message as it was sent. One that can't be read has thrown
      // before this.
      this.#relay.see({ connection: this.#connection, message: JSON.parse(text) });
      if (message.type === "REQ") this.#request(message.id, message.filters);
      else if (message.type === "COUNT") this.#count(message.id, message.filters);
      else if (message.type === "CLOSE") this.#subscriptions.delete(message.id);
      else if (message.type === "AUTH") this.#authenticate(message.event);
      else this.#publish(message.event);
    } catch (error) {
      // Other errors are no fault of the client's message and mustn't be passed off as such.
      if (!(error instanceof MessageError)) throw error;
      this.send(error.id === undefined ? ["NOTICE", error.message] : ["CLOSED", error.id, error.message]);
    }
  }

  #authenticate(event: Event): void {
    const answer = (isAccepted: boolean, reason: string) => this.send(["OK", event.id, isAccepted, reason]);
    // Counts in both directions: a proof dated 601 seconds ahead is refused like one 601 seconds
    // old.
    const ageSeconds = Math.abs(Date.now() / 1000 - event.created_at);
    if (event.kind !== AUTHENTICATION || !verifyEvent(event)) answer(false, "invalid: not a signed proof");
    else if (getTag(event, "challenge") !== this.#challenge) answer(false, "invalid: another challenge");
    else if (getHost(getTag(event, "relay")) !== this.#host) answer(false, "invalid: another relay");
    else if (ageSeconds > MAX_AUTH_AGE_SECONDS) answer(false, "invalid: dated too far from now");
    else {
      this.#pubkeys.add(event.pubkey);
      answer(true, "");
    }
  }

  /** Gives the refusal that calls for a login. */
  #demandLogin(reason: string): string {
    const { callsStrangersRestricted, reservesMessages } = this.#relay.behaviour;
    const refusal = `${callsStrangersRestricted ? "restricted" : "auth-required"}: ${reason}`;
    if (!reservesMessages) {
      this.#sendChallenge();
      return refusal;
    }
    // Only after the refusal.
    queueMicrotask(() => this.#sendChallenge());
    return `ERROR: ${refusal}`;
  }

  #refuseReading(filters: Filter[]): string | undefined {
    const { behaviour, membership } = this.#relay;
    if (behaviour.closesRequests) return behaviour.closesRequests;
    // The list of members may be read by strangers. A filter without kinds could bring anything,
    // so it doesn't count as asking for the list.
    const isAboutMembers = filters.every((filter) => filter.kinds?.every((kind) => kind === MEMBER_LIST));
    const isMembersOnly = behaviour.admitsMembersOnly && !isAboutMembers;
    // Every filter must ask for gift wraps and nothing else. Kinds [1059, 1] need no login, but
    // `#mayRead` then leaves the wraps out.
    const isReserved =
      behaviour.reservesMessages &&
      filters.every(({ kinds }) => kinds?.length && kinds.every((kind) => kind === GIFT_WRAP));
    if ((behaviour.demandsAuth || isMembersOnly || isReserved) && this.#pubkeys.size === 0) {
      return this.#demandLogin("this relay serves only people it knows");
    }
    if (isMembersOnly && !membership.has(this.#pubkeys)) return "restricted: for members only";
    return undefined;
  }

  #find(filters: Filter[]): Event[] {
    const { behaviour, membership, store } = this.#relay;
    // One such filter makes the invite the whole answer. Only members come this far, as
    // `#refuseReading` has turned the others away.
    if (behaviour.admitsMembersOnly && filters.some(({ kinds }) => kinds?.includes(INVITE_CODE))) {
      return [membership.createInvite()];
    }
    // Ranking is for open questions. A filter with ids, authors or "#e" wants particular events
    // and goes to the store.
    const asksForAnything = filters.every((filter) => !filter.ids && !filter.authors && !filter["#e"]);
    if (behaviour.ranks && asksForAnything) return rankNotes(store, filters);
    const events = behaviour.appliesFirstLimit
      ? store.queryWithOneLimit(filters, behaviour.maxLimit)
      : store.query(filters, behaviour.maxLimit);
    return events.filter((event) => this.#mayRead(event));
  }

  /** What it says to a question that it can't read. */
  #findFault(filters: Filter[]): string | undefined {
    const { searches, knowsCapitalTags, maxFilterValues, servedKinds } = this.#relay.behaviour;
    const names = filters.flatMap(Object.keys);
    if (!searches && names.includes("search")) return "unsupported: this relay doesn't search";
    if (!knowsCapitalTags && names.some((name) => /^#[A-Z]$/.test(name))) {
      return "error: bad req: unrecognised filter item";
    }
    const isTooLong = (filter: Filter) =>
      Object.values(filter).some(
        (values) => Array.isArray(values) && values.length > (maxFilterValues ?? Infinity),
      );
    if (filters.some(isTooLong)) return "error: too many values in a filter";
    // Where only some kinds are served, a filter without kinds is refused as well.
    const isServed = ({ kinds }: Filter) =>
      !servedKinds || kinds?.every((kind) => servedKinds.includes(kind));
    if (!filters.every(isServed)) return "blocked: this relay has no such kinds";
    return undefined;
  }

  #request(id: string, filters: Filter[]): void {
    const { behaviour } = this.#relay;
    const fault = this.#findFault(filters);
    if (fault) {
      this.send(behaviour.refusesByNotice ? ["NOTICE", fault] : ["CLOSED", id, fault]);
      return;
    }
    // Asked before the permission, so a request that is then refused for want of a login still
    // adds to the debt. A faulty one has returned already and adds nothing.
    const reason = this.#relay.isAskedTooOften()
      ? "rate-limited: nobody should be asking that much"
      : this.#refuseReading(filters);
    if (reason) {
      // A refusal also ends an older subscription with the same id.
      this.#subscriptions.delete(id);
      // `includes` and not `startsWith`, because the reason can begin with "ERROR: ". Where
      // strangers are called "restricted", they get CLOSED.
      const isNotice = behaviour.refusesByNotice && reason.includes("auth-required");
      this.send(isNotice ? ["NOTICE", reason] : ["CLOSED", id, reason]);
      return;
    }
    const maxSubscriptions = behaviour.maxSubscriptions ?? DEFAULT_MAX_SUBSCRIPTIONS;
    // A known id replaces its filters and takes no new place: with 20 open, a new id is refused
    // while a repeated one passes.
    if (this.#subscriptions.size >= maxSubscriptions && !this.#subscriptions.has(id)) {
      this.send(["NOTICE", "ERROR: too many concurrent REQs"]);
      return;
    }
    this.#subscriptions.set(id, filters);
    // The logged-in keys are part of the question, as what may be read depends on them. Without
    // them a kept answer could show one person's letters to another.
    const readers = [...this.#pubkeys].sort().join();
    const found = this.#relay.answer(`${readers} ${JSON.stringify(filters)}`, () => this.#find(filters));
    // A copy, because `unshift` would otherwise put the false events into the answer that the
    // relay keeps.
    const events = [...found];
    // False events go to the front: a stray first, then the forged ones, then the real ones, some
    // of which bear the same ids.
    if (behaviour.forges) events.unshift(...forgeEvents(filters, events));
    if (behaviour.strays) events.unshift(...createStray(filters));
    // `endsEarly` wins over `neverEnds`: if both are set, EOSE is still sent, before the events.
    if (behaviour.endsEarly) this.send(["EOSE", id]);
    for (const event of events) this.send(["EVENT", id, event]);
    if (!behaviour.endsEarly && !behaviour.neverEnds) this.send(["EOSE", id]);
  }

  #count(id: string, filters: Filter[]): void {
    const reason = this.#findFault(filters) ?? this.#refuseReading(filters);
    if (reason) {
      this.send(["CLOSED", id, reason]);
      return;
    }
    // A count is about everything that matches, so limits are taken off. Wraps that the asker may
    // not read aren't counted.
    const unlimited = filters.map(({ limit: _limit, ...filter }) => filter);
    const events = this.#relay.store.query(unlimited).filter((event) => this.#mayRead(event));
    this.send(["COUNT", id, { count: events.length }]);
  }

  #isTooFast(): boolean {
    const { maxEventsPerMinute } = this.#relay.behaviour;
    const nowMs = Date.now();
    // The last 60 seconds on this connection alone, unlike the debt for requests, which the whole
    // relay shares. With a maximum of 12, the thirteenth event waits until the oldest is a minute
    // old.
    const recent = this.#publishedAtMs.filter((timeMs) => nowMs - timeMs < 60_000);
    if (recent.length >= (maxEventsPerMinute ?? Number.POSITIVE_INFINITY)) return true;
    // Only events that pass are noted, so trying again too early doesn't lengthen the wait.
    this.#publishedAtMs.splice(0, Number.POSITIVE_INFINITY, ...recent, nowMs);
    return false;
  }

  #judge(event: Event): { isAccepted: boolean; reason: string } {
    const { behaviour, membership } = this.#relay;
    const isProtected = event.tags.some(([name]) => name === "-");
    // Positive for the future, negative for the past; the checks below use it both ways.
    const secondsAhead = event.created_at - Date.now() / 1000;
    // Comes first, so an event with a bad signature doesn't use up the sender's allowance.
    if (!verifyEvent(event)) return refuse("invalid: the id or the signature is wrong");
    if (this.#isTooFast()) return refuse("rate-limited: slow down");
    if (behaviour.refusesEvents) return refuse(behaviour.refusesEvents);
    if (
      ((behaviour.demandsAuth || behaviour.demandsAuthToPublish || behaviour.admitsMembersOnly) &&
        this.#pubkeys.size === 0) ||
      (isProtected && !this.#pubkeys.has(event.pubkey))
    ) {
      return refuse(this.#demandLogin("only who is known may publish this here"));
    }
    if (behaviour.admitsMembersOnly) {
      // Before the check for members, since who asks to join isn't one yet. Such requests are
      // answered here and don't reach the store.
      const answer = membership.answer(event);
      if (answer) return answer;
      if (!membership.has(this.#pubkeys)) return refuse("restricted: for members only");
    }
    if (behaviour.refusedKinds.includes(event.kind))
      return refuse(`blocked: no events of kind ${event.kind}`);
    if (behaviour.maxSecondsAhead !== null && secondsAhead > behaviour.maxSecondsAhead) {
      return refuse("invalid: dated too far ahead");
    }
    if (-secondsAhead > (behaviour.maxSecondsBehind ?? Infinity))
      return refuse("invalid: created_at too early");
    // Bytes of the event as JSON, so one letter can count for more than one.
    const size = Buffer.byteLength(JSON.stringify(event));
    if (size > (behaviour.maxEventSize ?? Infinity)) return refuse(`invalid: event too large: ${size}`);
    // A forgetful relay claims to have stored the event without keeping it or passing it on.
    return behaviour.isForgetful ? ANSWERS.stored : ANSWERS[this.#relay.publish(event)];
  }

  #publish(event: Event): void {
    const { isAccepted, reason } = this.#judge(event);
    const { behaviour } = this.#relay;
    // The event has been judged and perhaps stored by now; only the answer is lost. The number
    // belongs to the relay, so all its connections count it down together.
    if (behaviour.lostAnswers > 0) behaviour.lostAnswers -= 1;
    else this.send(["OK", event.id, isAccepted, reason]);
  }
}
