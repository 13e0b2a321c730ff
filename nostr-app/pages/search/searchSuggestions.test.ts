/*
 * Fixes what a typed text is taken for, in which order the suggestions stand, and which addresses
 * can be read back into a search. The cases run the real parsers without mocks; found users are
 * passed in as plain profiles, so no relay is asked.
 */
import { npubEncode, nsecEncode } from "nostr-tools/nip19";
import { generateSecretKey } from "nostr-tools/pure";
import { expect, test } from "vitest";
import { createBareProfile } from "../../services/events/profile.ts";
import { readSearchQuery } from "./readSearchQuery.ts";
import { getSearchSuggestions, getUserSearch } from "./searchSuggestions.ts";

const ID = "7e7e9c42a91bfef19fa929e5fda1b72e0ebc1a4c1141673e2794234d86addf4e";
const NPUB = npubEncode(ID);
/**
 * Shortens each suggestion to its type and search text; the tables below therefore compare order
 * as well, but not `input` or `request`.
 */
const suggest = (input: string) =>
  getSearchSuggestions(input, []).map(({ type, search }) => `${type} ${search}`);

test.each<[input: string, suggestions: string[], userSearch: string]>([
  [ID, [`note ${ID}`, `profile ${ID}`], ""],
  [` nostr:${NPUB} `, [`profile ${NPUB}`], ""],
  [`NOSTR:${NPUB.toUpperCase()}`, [`profile ${NPUB}`], ""],
  ["npub1nothing", ["notes npub1nothing", "externalContent npub1nothing", "hashtag npub1nothing"], ""],
  ["Ça va? ", ["notes Ça va?", "externalContent Ça va?", "hashtag ça"], "Ça va?"],
  [
    "#open_source",
    ["notes #open_source", "externalContent #open_source", "hashtag open_source"],
    "#open_source",
  ],
  ["?!", ["notes ?!", "externalContent ?!", "hashtag "], "?!"],
  [
    "relay.example",
    ["notes relay.example", "relay wss://relay.example/", "externalContent relay.example", "hashtag relay"],
    "relay.example",
  ],
  ["req -k 1", ["nak kinds: 1"], "req -k 1"],
  ["   ", [], ""],
  // Neither searched for nor kept: nothing is suggested that could be chosen.
  [`my key is ${nsecEncode(generateSecretKey())}`, [], ""],
])("%s", (input, suggestions, userSearch) => {
  // An exact comparison: one suggestion too many fails like a missing one.
  expect(suggest(input)).toEqual(suggestions);
  expect(getUserSearch(input)).toBe(userSearch);
});

test("five people may be more", () => {
  // Repeating one digit 64 times gives the length of a hex pubkey, and a different one for each
  // person.
  const people = Array.from({ length: 5 }, (_, place) => createBareProfile(`${place}`.repeat(64)));
  const listTypes = (count: number) =>
    getSearchSuggestions("a", people.slice(0, count)).map(({ type }) => type);
  // Notes, externalContent and hashtag take the first three places, as "a" has no dot and so
  // brings no relay. The four people follow from index 3, and nothing comes after them.
  expect(listTypes(4).slice(3)).toEqual(Array(4).fill("profile"));
  expect(listTypes(5).at(-1)).toBe("profiles");
});

test.each([
  ["t=notes&q=a%20b", { type: "notes", search: "a b", input: "" }],
  [
    "t=nak&q=x&i=req%20-k%201",
    { type: "nak", input: "req -k 1", request: { filter: { kinds: [1] }, urls: [] } },
  ],
  ["t=nak&q=x&i=nothing", null],
  ["t=note&q=x", null],
  ["t=notes", null],
  ["", null],
])("the address ?%s", (address, query) => {
  // URLSearchParams undoes the escaping, which is how "a%20b" becomes "a b".
  const found = readSearchQuery(new URLSearchParams(address));
  // Only the listed fields are compared, so the nak case can leave out its `search`.
  if (query) expect(found).toMatchObject(query);
  else expect(found).toBeNull();
});
