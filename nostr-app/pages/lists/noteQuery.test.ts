/*
 * Runs readNoteQuery over a table of query strings and compares the type and the first request's
 * filter. The rows cover precedence between parameters, hashtag spellings and malformed kinds.
 */
import { expect, test } from "vitest";
import { readNoteQuery } from "./noteQuery.ts";

test.for<[query: string, type: string | undefined, filter: object | undefined]>([
  ["t=cafe\u0301", "hashtag", { "#t": ["cafe\u0301", "café"] }],
  ["t=Nostr&k=1&k=x&s=other", "hashtag", { "#t": ["Nostr", "nostr"], kinds: [1] }],
  ["s=two+words&k=30023abc&d=a.example", "search", { search: "two words", kinds: [30023] }],
  ["s=roofs&k=&k=-5", "search", { search: "roofs" }],
  ["d=a.example&k=1", "domain", undefined],
  ["t=", undefined, undefined],
])("%s", ([query, type, filter]) => {
  const read = readNoteQuery(new URLSearchParams(query));
  expect(read?.type).toBe(type);
  // A domain has no requests, so its filter is undefined like that of an empty query.
  expect(read && "subRequests" in read ? read.subRequests[0]?.filter : undefined).toEqual(filter);
});
