/*
 * Turns the text of a client into a typed message or throws a `MessageError`. `readMessage` parses
 * the list, looks at its type and then checks the rest with small predicates that are put together
 * into larger ones. Only the form is checked here; signatures are left to the session.
 */
import type { Event } from "nostr-tools/core";
import type { Filter } from "nostr-tools/filter";

export type ClientMessage =
  | { type: "REQ"; id: string; filters: Filter[] }
  | { type: "COUNT"; id: string; filters: Filter[] }
  | { type: "EVENT"; event: Event }
  | { type: "AUTH"; event: Event }
  | { type: "CLOSE"; id: string };

/** A message that can't be read; `id` names the subscription that it was about. */
export class MessageError extends Error {
  /**
   * Set only once a proper subscription id has been read. The session then answers with CLOSED,
   * and otherwise with NOTICE.
   */
  readonly id: string | undefined;
  constructor(message: string, id?: string) {
    super(message);
    this.id = id;
  }
}

/**
 * Lower case only, so the same id in capitals is refused.
 */
const HEX_64 = /^[0-9a-f]{64}$/;
const isText = (value: unknown): value is string => typeof value === "string";
const isHex = (value: unknown) => isText(value) && HEX_64.test(value);
const isCount = (value: unknown) => Number.isInteger(value) && Number(value) >= 0;
/**
 * Gives a check for lists, so that checks can be nested, as for the tags of an event. An empty
 * list passes.
 */
const isListOf = (check: (each: unknown) => boolean) => (value: unknown) =>
  Array.isArray(value) && value.every(check);
/**
 * `typeof` says "object" for null and lists as well, so both are ruled out by hand.
 */
const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value);

const FILTER_MEMBERS: Record<string, (value: unknown) => boolean> = {
  ids: isListOf(isHex),
  authors: isListOf(isHex),
  "#e": isListOf(isHex),
  "#p": isListOf(isHex),
  kinds: isListOf((kind) => isCount(kind) && Number(kind) < 65_536),
  since: isCount,
  until: isCount,
  limit: isCount,
  search: isText,
};

function isFilter(value: unknown): value is Filter {
  if (!isObject(value)) return false;
  return Object.entries(value).every(([name, member]) => {
    // Names outside the table pass only as "#" and one letter: "#t" takes a list of texts, while
    // "#topic" has no check and makes the whole filter unreadable. An empty filter passes.
    const check = FILTER_MEMBERS[name] ?? (/^#[a-zA-Z]$/.test(name) ? isListOf(isText) : undefined);
    return check?.(member) ?? false;
  });
}

export function isEvent(value: unknown): value is Event {
  return (
    isObject(value) &&
    isHex(value.id) &&
    isHex(value.pubkey) &&
    isText(value.sig) &&
    /^[0-9a-f]{128}$/.test(value.sig) &&
    isText(value.content) &&
    isCount(value.kind) &&
    isCount(value.created_at) &&
    isListOf(isListOf(isText))(value.tags)
  );
}

function parse(text: string): unknown[] {
  try {
    const message: unknown = JSON.parse(text);
    if (Array.isArray(message)) return message;
  } catch {
    // Told below.
  }
  // Reached by broken JSON and by JSON that is no list, so both get the same words.
  throw new MessageError("error: a message is a JSON list");
}

/** Reads what a client sends, as strictly as relays do. */
export function readMessage(text: string): ClientMessage {
  const [type, subject, ...rest] = parse(text);
  if (type === "EVENT" || type === "AUTH") {
    if (!isEvent(subject)) throw new MessageError(`invalid: ${type} without a proper event`);
    return { type, event: subject };
  }
  if (type !== "REQ" && type !== "COUNT" && type !== "CLOSE") {
    // Cut to 20 characters, so that a long type isn't sent back in full.
    throw new MessageError(`error: unknown message ${String(type).slice(0, 20)}`);
  }
  if (!isText(subject) || subject.length < 1 || subject.length > 64) {
    throw new MessageError("error: a subscription id has 1 to 64 characters");
  }
  if (type === "CLOSE") return { type, id: subject };
  // At least one filter is needed, and a single bad one refuses the whole request.
  if (rest.length === 0 || !rest.every(isFilter)) {
    throw new MessageError("invalid: a filter is missing or can't be read", subject);
  }
  return { type, id: subject, filters: rest };
}
