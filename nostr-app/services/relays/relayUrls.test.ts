import { afterEach, expect, test } from "vitest";
import { formatAmount } from "../lightning/formatAmount.ts";
import { localStorageService } from "../settings/localStorageService.ts";
import { getRelaysForLanguage } from "./languageRelays.ts";
import { parseRelaySet } from "./relaySet.ts";
import {
  dedupeRelayUrls,
  excludeDefaultRelays,
  getDefaultRelayUrls,
  getRelayUrlsFromTags,
} from "./relayUrls.ts";

const relays = localStorageService.getDefaultRelayUrls();
afterEach(() => localStorageService.setDefaultRelayUrls(relays));

test("who removes the last default relay still finds names and notes", () => {
  localStorageService.setDefaultRelayUrls(["wss://mine.example/"]);
  expect(excludeDefaultRelays(["wss://mine.example/", "wss://other.example/"])).toEqual([
    "wss://other.example/",
  ]);
  localStorageService.setDefaultRelayUrls([]);
  expect(getDefaultRelayUrls()).toEqual(relays);
});

test("lists are joined without repeats, with a number in front only so far", () => {
  expect(dedupeRelayUrls(["a", "b"], ["b", "c"])).toEqual(["a", "b", "c"]);
  expect(dedupeRelayUrls(2, ["a", "b"], ["b", "c"])).toEqual(["a", "b"]);
  expect(dedupeRelayUrls()).toEqual([]);
});

test("relays are read from tags in one form", () => {
  const tags = [
    ["d", "x"],
    ["relay", "wss://a.example"],
    ["r", "wss://a.example/"],
    ["relay", "https://b.example"],
    ["relay", "wss:c.example"],
  ];
  expect(getRelayUrlsFromTags({ tags })).toEqual(["wss://a.example/"]);
  const event = { id: "1", pubkey: "2", kind: 30002, tags, content: "", created_at: 0, sig: "" };
  expect(parseRelaySet(event)).toEqual({
    id: "x",
    name: "x",
    relayUrls: ["wss://a.example/"],
    aTag: ["a", "30002:2:x"],
  });
});

test.each([
  ["zh-TW", 4],
  ["pt-BR", 1],
  ["de", 0],
])("speakers of %s are recommended %i relays", (language, count) => {
  expect(getRelaysForLanguage(language)).toHaveLength(count);
});

test.each([
  [999, 999],
  [1000, "1k"],
  [1250, "1.3k"],
  [999_999, "1000k"],
  [1_000_000, "1M"],
])("%i sats read %s", (sats, text) => {
  expect(formatAmount(sats)).toBe(text);
});
