import * as schemata from "@nostrability/schemata";
import Ajv, { type ValidateFunction } from "ajv";
import addFormats from "ajv-formats";
import type { Event } from "nostr-tools/core";
import { verifyEvent } from "./signing.ts";

const schemas: Record<string, unknown> = schemata;
const ajv = new Ajv({ strict: false, allErrors: true });
addFormats(ajv);
const checks = new Map<string, ValidateFunction | undefined>();

/** Kinds whose published schema says less than the network allows, or that have none. */
const REACTIONS_AND_REPOSTS = [6, 7, 16];
const KINDS_WITH_JSON = [0, 6, 16];
const LISTS_THAT_MAY_BE_EMPTY = [10002, 10050, 10063];

function getCheck(name: string): ValidateFunction | undefined {
  if (!checks.has(name)) {
    const schema = schemas[`${name}Schema`];
    checks.set(name, typeof schema === "object" && schema !== null ? ajv.compile(schema) : undefined);
  }
  return checks.get(name);
}

function findFaults(name: string, value: unknown): string[] {
  const check = getCheck(name);
  if (!check || check(value)) return [];
  return (check.errors ?? []).map(({ instancePath, message }) => `${name}${instancePath}: ${message}`);
}

/** Puts an address where the network takes an empty relay hint and the schemas don't. */
function fillRelayHints(event: Event): Event {
  const tags = event.tags.map(([name = "", value = "", hint, ...rest]) =>
    hint === ""
      ? [name, value, "wss://relay.example", ...rest]
      : [name, value, ...(hint === undefined ? [] : [hint]), ...rest],
  );
  return { ...event, tags };
}

function parseContent(content: string): unknown {
  try {
    // The schema of profiles knows no ports in addresses; those of the practice network have one.
    return JSON.parse(content.replace(/(\.localhost):\d+/g, "$1"));
  } catch {
    return undefined;
  }
}

/** What an event has that the network's published schemas don't allow; nothing when it is right. */
export function findEventFaults(event: Event): string[] {
  const { kind, content } = event;
  const faults = verifyEvent({ ...event }) ? [] : ["the id or the signature is wrong"];
  if (KINDS_WITH_JSON.includes(kind) && content)
    faults.push(...findFaults(`kind${kind}Content`, parseContent(content)));
  if (LISTS_THAT_MAY_BE_EMPTY.includes(kind) && event.tags.length === 0)
    return [...faults, ...findFaults("note", event)];
  const filled = REACTIONS_AND_REPOSTS.includes(kind) ? fillRelayHints(event) : event;
  const name = getCheck(`kind${kind}`) ? `kind${kind}` : "note";
  return [...faults, ...findFaults(name, filled)];
}

/** Takes out what relays understand and the schema of filters doesn't. */
function simplifyFilter(filter: unknown): unknown {
  if (typeof filter !== "object" || filter === null) return filter;
  const { search: _search, ...rest } = { search: "", ...filter };
  return "limit" in rest && rest.limit === 0 ? { ...rest, limit: 1 } : rest;
}

const isEvent = (value: unknown): value is Event =>
  typeof value === "object" && value !== null && "sig" in value;

/** The same for a message that a client sends to a relay. */
export function findClientMessageFaults(message: unknown[]): string[] {
  const [type, ...rest] = message;
  if (type === "REQ") return findFaults("clientReq", [type, rest[0], ...rest.slice(1).map(simplifyFilter)]);
  if (type === "COUNT")
    return findFaults("clientCount", [type, rest[0], ...rest.slice(1).map(simplifyFilter)]);
  if (type === "CLOSE") return findFaults("clientClose", message);
  if (type !== "EVENT" && type !== "AUTH") return [`no message is called ${type}`];
  const [event] = rest;
  const faults = findFaults(type === "EVENT" ? "clientEvent" : "clientAuth", message);
  return isEvent(event) ? [...faults, ...findEventFaults(event)] : faults;
}

const RELAY_MESSAGES: Record<string, string> = {
  EVENT: "relayEvent",
  EOSE: "relayEose",
  OK: "relayOk",
  CLOSED: "relayClosed",
  NOTICE: "relayNotice",
  COUNT: "relayCount",
  AUTH: "relayAuth",
};

/** The same for a message that a relay sends. */
export function findRelayMessageFaults(message: unknown[]): string[] {
  const name = RELAY_MESSAGES[String(message[0])];
  return name ? findFaults(name, message) : [`no message is called ${message[0]}`];
}

/** The same for the document in which a relay describes itself. */
export const findInformationFaults = (information: unknown): string[] => findFaults("nip11", information);
