import type { NostrEvent } from "nostr-tools/core";
import type { Filter } from "nostr-tools/filter";
import { Contacts, Metadata, RelayList } from "nostr-tools/kinds";
import type { StorageKey } from "../../constants/storageKeys.ts";

// This module stands in every page as a text, so that it brings nothing with it.
const CURRENT_ACCOUNT: typeof StorageKey.CURRENT_ACCOUNT = "currentAccount";
const DEFAULT_RELAY_URLS: typeof StorageKey.DEFAULT_RELAY_URLS = "defaultRelayUrls";

/** Relays take no more authors in one question. */
const MAX_AUTHORS = 1000;
/** A connection that the client hasn't taken over by then is of no use to it. */
const UNUSED_AFTER_MS = 30_000;

export interface EarlyQuestion {
  id: string;
  filter: Filter;
  /** What the relay has said to it so far. */
  answers: string[];
  /** Called with each further answer. */
  takers: Set<(answer: string) => void>;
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

declare global {
  /** By address, until the client takes them over. */
  var earlyRelays: Map<string, EarlyRelay> | undefined;
}

function readJson(key: string): unknown {
  try {
    return JSON.parse(localStorage.getItem(key) ?? "null");
  } catch {
    return null;
  }
}

function readMessage(text: string): unknown[] {
  try {
    const message: unknown = JSON.parse(text);
    return Array.isArray(message) ? message : [];
  } catch {
    return [];
  }
}

/** Its signature is the client's to check: here it only says what to ask next. */
const isFollowList = (event: unknown): event is Pick<NostrEvent, "created_at" | "tags"> =>
  Object(event).kind === Contacts && Array.isArray(Object(event).tags);
/** Relays refuse a question as a whole for one that is none. */
const isPubkey = (value: unknown): value is string =>
  typeof value === "string" && /^[0-9a-f]{64}$/.test(value);

/** Asks for what a feed needs to know first: whom the user follows, and where those people write. */
export function askRelaysEarly(urls: string[], pubkey: string): void {
  const relays = new Map<string, EarlyRelay>();
  globalThis.earlyRelays = relays;
  let followList: Pick<NostrEvent, "created_at" | "tags"> | undefined;
  let answerCount = 0;
  let followings: string[] | undefined;

  function ask(relay: EarlyRelay, id: string, filter: Filter): void {
    if (relay.socket.readyState !== WebSocket.OPEN) return;
    relay.questions.push({ id, filter, answers: [], takers: new Set() });
    relay.socket.send(JSON.stringify(["REQ", id, filter]));
  }
  const askAboutFollowings = (relay: EarlyRelay) =>
    followings && ask(relay, "early:followings", { authors: followings, kinds: [RelayList] });

  /** Half of the relays suffice, as for every list that somebody reads. */
  function handleListsEnd(): void {
    answerCount += 1;
    if (followings || !followList || answerCount < urls.length / 2) return;
    const pubkeys = followList.tags.flatMap((tag) => (Array.isArray(tag) && tag[0] === "p" ? [tag[1]] : []));
    followings = [...new Set(pubkeys)].filter(isPubkey).slice(0, MAX_AUTHORS);
    for (const relay of relays.values()) askAboutFollowings(relay);
  }

  function receive(relay: EarlyRelay, text: string): void {
    const [type, id, event] = readMessage(text);
    const question = relay.questions.find((asked) => asked.id === id);
    if (!question) {
      // Answers to what the client asked are for the client only.
      if (type === "AUTH") relay.remarks.push(text);
      relay.onremark?.(text);
      return;
    }
    question.answers.push(text);
    for (const take of question.takers) take(text);
    if (type === "EVENT") {
      if (isFollowList(event) && event.created_at > (followList?.created_at ?? 0)) followList = event;
      return;
    }
    // What comes later is the client's own business, and so is a refusal.
    if (type === "EOSE") relay.socket.send(JSON.stringify(["CLOSE", question.id]));
    else relay.questions = relay.questions.filter((asked) => asked !== question);
    if (question.id === "early:lists") handleListsEnd();
  }

  for (const url of urls) {
    const socket = new WebSocket(url);
    const relay: EarlyRelay = { socket, questions: [], remarks: [], onremark: undefined };
    relays.set(socket.url, relay);
    socket.addEventListener("open", () => {
      ask(relay, "early:lists", { authors: [pubkey], kinds: [Metadata, Contacts, RelayList] });
      askAboutFollowings(relay);
    });
    socket.addEventListener("message", ({ data }) => receive(relay, String(data)));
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

/** Stands in the page itself, and does nothing unless it begins with the notes of somebody who is logged in. */
export function askEarly({ defaultRelayUrls, isPractice }: EarlyFacts): void {
  const { pathname, search } = window.location;
  // The desktop shell has connections of its own.
  if (pathname !== "/" || search || "corvaneDesktop" in window) return;
  const { pubkey } = Object(readJson(CURRENT_ACCOUNT));
  if (typeof pubkey !== "string") return;
  const chosen = readJson(DEFAULT_RELAY_URLS);
  const urls: unknown[] = Array.isArray(chosen) && chosen.length > 0 ? chosen : defaultRelayUrls;
  const isAllowed = (url: string) => URL.canParse(url) && (isPractice || url.startsWith("wss://"));
  askRelaysEarly(urls.map(String).filter(isAllowed), pubkey);
}
