import type { Filter } from "nostr-tools/filter";
import { neventEncode, npubEncode } from "nostr-tools/nip19";
import { expect, test } from "vitest";
import { parseNakCommand, summarizeNakFilter } from "./filterCommand.ts";

const KEY = "7e7e9c42a91bfef19fa929e5fda1b72e0ebc1a4c1141673e2794234d86addf4e";
const ID = "1".repeat(64);

test.each<[command: string, filter: Filter, urls: string[], summary: string]>([
  [
    `nak req -k 1 -k 7 -a ${KEY} localhost:7777`,
    { kinds: [1, 7], authors: [KEY] },
    ["ws://localhost:7777/"],
    "kinds: 1, 7 | authors: 1 | relays: 1",
  ],
  ["req relay", {}, ["wss://relay/"], "relays: 1"],
  ["  req -k  ", {}, [], "No filters"],
  ["req -k 1 -k 01 -k 1.5 -k -1 -k abc", { kinds: [1] }, [], "kinds: 1"],
  ["req --search foo --search 'hello world'", { search: "hello world" }, [], 'search: "hello world"'],
  ["req --search '' relay.example", { search: "relay.example" }, [], 'search: "relay.example"'],
  ['req --search say"ing no"thing\\', { search: "saying nothing\\" }, [], 'search: "saying nothing\\"'],
  ["req -t t=nostr -t t=nostr -t t=bitcoin", { "#t": ["nostr", "bitcoin"] }, [], "#t: 2"],
  ["req -t t -t =x -t t= -t title=a=b -d d", { "#title": ["a=b"], "#d": ["d"] }, [], "#title: 1 | #d: 1"],
  [`req -p ${KEY} -t t=x -p ${npubEncode(KEY)}`, { "#p": [KEY], "#t": ["x"] }, [], "#p: 1 | #t: 1"],
  // Whatever a code names is taken where an id or a key may stand.
  [
    `req -a ${npubEncode(KEY)} --id ${neventEncode({ id: ID })} -i npub1nothing`,
    { authors: [KEY], ids: [ID] },
    [],
    "authors: 1 | ids: 1",
  ],
  // The word after an unknown flag is read like any other.
  ["req --limit 10 ftp://a.example", {}, ["wss://0.0.0.10/"], "relays: 1"],
])("%s", (command, filter, urls, summary) => {
  const request = parseNakCommand(command);
  expect(request).toEqual({ filter, urls });
  expect(request && summarizeNakFilter(request)).toBe(summary);
});

test.each(["REQ -k 1", "nak  req -k 1", "nak req ", "req", "request -k 1", ""])(
  "%j is no command",
  (text) => {
    expect(parseNakCommand(text)).toBeNull();
  },
);
