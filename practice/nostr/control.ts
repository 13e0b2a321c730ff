import type { Event } from "nostr-tools/core";

/** How a relay behaves. Tests can change any of it while the relay runs. */
export interface RelayBehaviour {
  /** Serves only those who have proven who they are, on every connection anew. */
  demandsAuth: boolean;
  /** Gives private messages only to those who have proven to be their addressees, and doesn't say that it has others. */
  concealsMessages: boolean;
  /**
   * Gives private messages only to their addressees, refuses questions about nothing else, and leaves them out of all
   * other answers in silence. It asks who is there only after such a refusal, whose reason begins with "ERROR: ".
   */
  reservesMessages: boolean;
  /** Asks everybody who they are, as most relays do, and serves those, too, who don't say it. */
  greetsWithChallenge: boolean;
  /** Serves only its members, who join with an invite code. */
  admitsMembersOnly: boolean;
  /** Understands requests with `search`. */
  searches: boolean;
  /** Answers requests with what is liked most, in that order. */
  ranks: boolean;
  /** Kinds of events that it refuses. */
  refusedKinds: number[];
  /** Refuses events dated further ahead. */
  maxSecondsAhead: number | null;
  /** A filter gets no more events than this. */
  maxLimit: number;
  /** Subscriptions on one connection; its document names the number. Without one it takes 20 and says nothing of it. */
  maxSubscriptions: number | null;
  /** Understands filters with tags such as "#E". */
  knowsCapitalTags: boolean;
  /** Tells of a filter that it doesn't understand, and that it wants a login, by a NOTICE, which names no question. */
  refusesByNotice: boolean;
  /** The first filter's limit holds for the whole question. */
  appliesFirstLimit: boolean;
  /** So many messages of each new connection get lost. */
  lostFirstMessages: number;
  /** Refuses what one connection publishes beyond that. */
  maxEventsPerMinute: number | null;
  /** Takes so many questions at once, and then a fifth of that in a minute: a sane default, say those who write relays. */
  maxRequestsAtOnce: number | null;
  /** Refuses questions with more values in one filter, such as authors. */
  maxFilterValues: number | null;
  /** Refuses larger events; its document names the number. Bytes. */
  maxEventSize: number | null;
  /** Refuses events dated further back. */
  maxSecondsBehind: number | null;
  /** Whoever publishes must have proven who they are; all may read. */
  demandsAuthToPublish: boolean;
  /** Serves these kinds of events alone, and refuses questions about others. */
  servedKinds: number[] | null;
  /** Has no information document, or none that a page may read. */
  hidesInformation: boolean;
  /** Says that the stored events have ended, and sends them then. */
  endsEarly: boolean;
  /** Keeps what its author has deleted. */
  ignoresDeletions: boolean;
  /** Waits so long before each answer. */
  delayMs: number;
  /** Gives the same answer to the same question for a second. Of two versions of one second it keeps the first, and says OK to both. */
  worksInSeconds: boolean;
  /** Gives "restricted" as its reason also to those whom it has only just asked who they are. */
  callsStrangersRestricted: boolean;
  /** Keeps events that are only to be passed on for who asks a little later, as common relays do for some minutes. */
  keepsPassingEvents: boolean;
  /** Drops each connection after this time. */
  dropsAfterMs: number | null;

  /** Refuses the handshake. */
  refusesConnections: boolean;
  /** Accepts connections and closes them at once. */
  closesAtOnce: boolean;
  /** Takes connections and messages, and never answers. */
  isSilent: boolean;
  /** Answers requests without ever telling that the stored events have ended. */
  neverEnds: boolean;
  /** Says that it has stored events, and keeps none. */
  isForgetful: boolean;
  /** So many answers to published events get lost; the events are stored. */
  lostAnswers: number;
  /** Refuses each event with this reason, such as "rate-limited: slow down". */
  refusesEvents: string | null;
  /** Closes each subscription with this reason. */
  closesRequests: string | null;
  /** Puts forged events before the stored ones: under the wanted authors' names, and with the ids of real events. */
  forges: boolean;
  /** Puts true events that match no filter before the stored ones. */
  strays: boolean;
}

/** As little as relays with many users take. */
export const STRICT_BEHAVIOUR = {
  maxSubscriptions: 10,
  knowsCapitalTags: false,
  refusesByNotice: true,
  appliesFirstLimit: true,
} satisfies Partial<RelayBehaviour>;

export interface SeenMessage {
  /** Counts the connections of this relay. */
  connection: number;
  /** As the client sent it: ["REQ", …], ["EVENT", …] and so on. */
  message: unknown[];
}

/** What a test can do with one relay of the practice network. Any unused name gives a new, empty relay. */
export class RelayControl {
  readonly url: string;
  readonly #base: string;

  constructor(relayUrl: string) {
    const { hostname, port } = new URL(relayUrl);
    this.url = relayUrl;
    this.#base = `http://localhost:${port}/_relay/${hostname.replace(/\.?localhost$/, "")}`;
  }

  async #call<Answer>(path: string, body: unknown = {}): Promise<Answer> {
    const response = await fetch(`${this.#base}/${path}`, { method: "POST", body: JSON.stringify(body) });
    if (!response.ok) throw new Error(`The practice relay refused ${path}: ${await response.text()}`);
    return response.json() as Promise<Answer>;
  }

  /** Changes the given parts of the behaviour, from the next message on. */
  async behave(change: Partial<RelayBehaviour>): Promise<void> {
    await this.#call("behaviour", change);
  }
  /** Gives the relay its first behaviour and its first events back, and drops its connections. */
  async reset(): Promise<void> {
    await this.#call("reset");
  }
  /** Stores events and sends them to who waits for them. They are taken unchecked: forged ones, too. */
  async publish(...events: Event[]): Promise<void> {
    await this.#call("events", events);
  }
  /** What the relay has stored, newest first. */
  stored(filter: object = {}): Promise<Event[]> {
    return this.#call("stored", filter);
  }
  /** Removes all events, without a word to anybody. */
  async forgetAll(): Promise<void> {
    await this.#call("forget");
  }
  /** Sends a raw message to every connection. */
  async say(...message: unknown[]): Promise<void> {
    await this.#call("say", message);
  }
  /** Ends all connections without a goodbye. */
  async drop(): Promise<void> {
    await this.#call("drop");
  }
  /** The number of open connections. */
  connections(): Promise<number> {
    return this.#call("connections");
  }
  /** The messages that have come since the last call. */
  seen(): Promise<SeenMessage[]> {
    return this.#call("seen");
  }
}
