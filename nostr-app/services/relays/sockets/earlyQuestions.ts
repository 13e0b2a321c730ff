import type { NostrEvent } from "nostr-tools/core";
import type { Filter } from "nostr-tools/filter";
import { Contacts, Metadata, Mutelist, RelayList } from "nostr-tools/kinds";
import { DEFAULT_SHOW_KINDS } from "../../constants/kinds.ts";
import { readCurrentPointer, readStoredJson } from "../../settings/readStoredJson.ts";
import { MAX_MESSAGE_LENGTH } from "../connectionLimits.ts";

// This module stands in every page as a text, so that it brings little with it.

const LISTS_ID = "early:lists";
const FOLLOWINGS_ID = "early:followings";
const NOTES_ID = "early:notes";

/** Notes that each relay is asked for: the first screen, with some that may be left out. The code needs the line, too. */
export const EARLY_NOTE_COUNT = 12;

/** Relays take no more authors in one question. */
const MAX_AUTHORS = 1000;
/** Many relays send no more events than that, and what is missing then would count as not there. */
const MAX_LISTS = 500;
/** Browsers delay new sockets once more than about twelve are connecting. */
const MAX_DIALS = 8;
/** A connection that the client hasn't taken over by then is of no use to it. */
const UNUSED_AFTER_MS = 30_000;

export interface EarlyQuestion {
  id: string;
  filter: Filter;
  /** What the relay has said to it so far. */
  answers: string[];
  /** Called with each further answer. */
  takers: Set<(answer: string) => void>;
  /** The relay has said that it has sent all. Some send it only then. */
  isEnded: boolean;
}

/** A relay that was asked before the client's code was there. */
export interface EarlyRelay {
  socket: WebSocket;
  questions: EarlyQuestion[];
  /** Challenges to log in. */
  remarks: string[];
  /** Called with all that is no answer to these questions. */
  onremark: ((remark: string) => void) | undefined;
}

/** What a feed of the followed people begins with, unchecked and as the relays sent it. */
export interface EarlyFeed {
  followList: unknown;
  /** None of those whom the user has muted may show, even for a moment. */
  muteList: unknown;
  relayLists: unknown[];
  /** The answer of each relay. */
  notes: unknown[][];
}

declare global {
  /** By address, until the client takes them over. */
  var earlyRelays: Map<string, EarlyRelay> | undefined;
  /** There once half of the relays have answered. */
  var earlyFeed: Promise<EarlyFeed> | undefined;
}

function readMessage(text: string): unknown[] {
  try {
    const message: unknown = JSON.parse(text);
    return Array.isArray(message) ? message : [];
  } catch {
    return [];
  }
}

type Tagged = Pick<NostrEvent, "kind" | "pubkey" | "created_at" | "tags">;

/** Its signature is the client's to check: here it only says what to ask next. */
const isTagged = (event: unknown): event is Tagged => Array.isArray(Object(event).tags);
/** Relays refuse a question as a whole for one that is none. */
const isPubkey = (value: unknown): value is string =>
  typeof value === "string" && /^[0-9a-f]{64}$/.test(value);

/** The relays that most people write to, by their lists. */
function findCommonRelays(relayLists: Iterable<Tagged>): string[] {
  const counts = new Map<string, number>();
  for (const { tags } of relayLists) {
    const written = tags.filter((tag) => Array.isArray(tag) && tag[0] === "r" && tag[2] !== "read");
    for (const url of new Set(written.map(([, value]) => String(value)))) {
      if (URL.canParse(url)) counts.set(url, (counts.get(url) ?? 0) + 1);
    }
  }
  return [...counts].sort(([, one], [, other]) => other - one).map(([url]) => new URL(url).href);
}

/** Seconds. Of what is older a relay that was asked for no more may have further notes. */
export function findCommonStart(answers: Pick<NostrEvent, "created_at">[][]): number {
  const full = answers.filter((answer) => answer.length >= EARLY_NOTE_COUNT);
  return Math.max(0, ...full.map((answer) => Math.min(...answer.map((note) => note.created_at))));
}

export interface EarlyOptions {
  defaultRelayUrls: string[];
  pubkey: string;
  /** The page begins with what the followed people write. */
  isFeedWanted: boolean;
  /** Whether the client would connect to it. */
  isAllowed: (url: string) => boolean;
}

/**
 * Asks for what a feed needs first: whom the user follows, where those people write, and their newest notes. There it
 * dials, so that the client can ask for more at once.
 */
export function askRelaysEarly({ pubkey, isFeedWanted, isAllowed, ...options }: EarlyOptions): void {
  const defaultRelayUrls = options.defaultRelayUrls.filter(isAllowed).slice(0, MAX_DIALS);
  /** The client takes its relays out of the first map. */
  const relays = new Map<string, EarlyRelay>();
  const dialled = new Map<string, EarlyRelay>();
  globalThis.earlyRelays = relays;
  let followList: Tagged | undefined;
  let muteList: Tagged | undefined;
  let followings: string[] | undefined;
  const relayLists = new Map<unknown, Tagged>();
  const notes: Tagged[][] = [];
  /** Connected, and not asked for notes until the others' answers tell how far back the first ones go. */
  const waiting = new Set<EarlyRelay>();
  const answerCounts = { lists: 0, followings: 0, notes: 0 };
  /** Half of the relays suffice, as for every list that somebody reads. */
  const enoughAnswers = Math.ceil(defaultRelayUrls.length / 2);

  function ask(relay: EarlyRelay, id: string, filter: Filter): void {
    if (relay.socket.readyState !== WebSocket.OPEN) return;
    relay.questions.push({ id, filter, answers: [], takers: new Set(), isEnded: false });
    relay.socket.send(JSON.stringify(["REQ", id, filter]));
  }
  function askForNotes(relay: EarlyRelay): void {
    if (!followings || !isFeedWanted) return;
    const filter = {
      authors: [pubkey, ...followings],
      kinds: [...DEFAULT_SHOW_KINDS],
      limit: EARLY_NOTE_COUNT,
    };
    const since = findCommonStart(notes);
    ask(relay, NOTES_ID, since ? { ...filter, since } : filter);
  }
  function askWaiting(): void {
    if (answerCounts.notes === 0) return;
    for (const relay of waiting) askForNotes(relay);
    waiting.clear();
  }
  function askAboutFollowings(relay: EarlyRelay): void {
    if (followings)
      ask(relay, FOLLOWINGS_ID, { authors: followings.slice(0, MAX_LISTS), kinds: [RelayList] });
    askForNotes(relay);
  }

  let showFeed: (feed: EarlyFeed) => void = () => {};
  if (isFeedWanted) {
    globalThis.earlyFeed = new Promise((resolve) => {
      showFeed = resolve;
    });
  }
  function checkFeed(): void {
    const isEnough =
      answerCounts.followings >= enoughAnswers && answerCounts.notes >= Math.floor(dialled.size / 2);
    if (isEnough) showFeed({ followList, muteList, relayLists: [...relayLists.values()], notes });
  }

  function handleListsEnd(): void {
    answerCounts.lists += 1;
    if (!followList || followings || answerCounts.lists < enoughAnswers) return;
    const pubkeys = followList.tags.flatMap((tag) => (Array.isArray(tag) && tag[0] === "p" ? [tag[1]] : []));
    followings = [...new Set(pubkeys)].filter(isPubkey).slice(0, MAX_AUTHORS);
    for (const relay of dialled.values()) askAboutFollowings(relay);
  }

  function handleFollowingsEnd(): void {
    answerCounts.followings += 1;
    if (answerCounts.followings !== enoughAnswers) return;
    const others = findCommonRelays(relayLists.values()).filter((url) => !dialled.has(url) && isAllowed(url));
    for (const url of others.slice(0, MAX_DIALS)) {
      const relay = dial(url);
      relay.socket.addEventListener("open", () => {
        waiting.add(relay);
        askWaiting();
      });
    }
  }

  function receive(relay: EarlyRelay, text: string): void {
    if (text.length > MAX_MESSAGE_LENGTH) {
      relay.socket.close();
      return;
    }
    const [type, id, event] = readMessage(text);
    const question = relay.questions.find((asked) => asked.id === id);
    if (!question) {
      // Answers to what the client asked are for the client only.
      if (type === "AUTH") relay.remarks.push(text);
      relay.onremark?.(text);
      return;
    }
    // One that says so again and again would have all its answers read each time.
    if (question.isEnded && type !== "EVENT") return;
    question.isEnded ||= type !== "EVENT";
    question.answers.push(text);
    for (const take of question.takers) take(text);
    if (type === "EVENT") {
      if (!isTagged(event)) return;
      const isNewer = (known: Tagged | undefined) => event.created_at > (known?.created_at ?? 0);
      if (event.kind === Contacts && isNewer(followList)) followList = event;
      if (event.kind === Mutelist && isNewer(muteList)) muteList = event;
      if (event.kind === RelayList && isNewer(relayLists.get(event.pubkey))) {
        relayLists.set(event.pubkey, event);
      }
      return;
    }
    // What comes later is the client's own business, and so is a refusal.
    if (type === "EOSE") relay.socket.send(JSON.stringify(["CLOSE", question.id]));
    else relay.questions = relay.questions.filter((asked) => asked !== question);
    if (question.id === LISTS_ID) handleListsEnd();
    else if (question.id === FOLLOWINGS_ID) handleFollowingsEnd();
    else {
      notes.push(question.answers.map((answer) => readMessage(answer)[2]).filter(isTagged));
      answerCounts.notes += 1;
      askWaiting();
    }
    checkFeed();
  }

  function dial(url: string): EarlyRelay {
    const socket = new WebSocket(url);
    const relay: EarlyRelay = { socket, questions: [], remarks: [], onremark: undefined };
    relays.set(socket.url, relay);
    dialled.set(socket.url, relay);
    socket.addEventListener("message", ({ data }) => receive(relay, String(data)));
    return relay;
  }

  for (const relay of defaultRelayUrls.map(dial)) {
    relay.socket.addEventListener("open", () => {
      ask(relay, LISTS_ID, { authors: [pubkey], kinds: [Metadata, Contacts, Mutelist, RelayList] });
      askAboutFollowings(relay);
    });
  }
  setTimeout(() => {
    globalThis.earlyRelays = undefined;
    for (const { socket } of relays.values()) socket.close();
  }, UNUSED_AFTER_MS);
}

export interface EarlyFacts {
  defaultRelayUrls: string[];
  isPractice: boolean;
}

/** Who is logged in, if the page begins with a feed, and whether that is what the followed people write. */
export function findEarlyReader(): { pubkey: string; isFollowingFeed: boolean } | undefined {
  const { pathname, search } = window.location;
  // The desktop shell has connections and secrets of its own.
  if (pathname !== "/" || search || "corvaneDesktop" in window) return undefined;
  const { pubkey } = readCurrentPointer();
  if (typeof pubkey !== "string") return undefined;
  const { feedType = "following" } = Object(Object(readStoredJson("accountFeedInfoMap"))[pubkey]);
  return { pubkey, isFollowingFeed: feedType === "following" };
}

/** Stands in the page itself, and does nothing unless it begins with the notes of somebody who is logged in. */
export function askEarly({ defaultRelayUrls, isPractice }: EarlyFacts): void {
  const reader = findEarlyReader();
  if (!reader) return;
  const chosen = readStoredJson("defaultRelayUrls");
  askRelaysEarly({
    pubkey: reader.pubkey,
    isFeedWanted: reader.isFollowingFeed,
    defaultRelayUrls: Array.isArray(chosen) && chosen.length > 0 ? chosen.map(String) : defaultRelayUrls,
    isAllowed(url) {
      if (!URL.canParse(url)) return false;
      const { protocol, hostname, hash } = new URL(url);
      // Browsers refuse an address with a hash. Few lines lead to onion hosts, whose names are nobody else's business.
      return !hash && !hostname.endsWith(".onion") && (isPractice || protocol === "wss:");
    },
  });
}
