/*
 * Runs one table of cases against both kinds of store, a single signal and one key of a map, and
 * expects the same outcome from each. A row gives the stored collection, the arriving page, the
 * options and the collection expected afterwards. Several rows share one stored object, so a
 * writer that changed it in place would spoil the rows after it.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { Signal, SignalMap } from "../../core/signals.ts";
import type { PagedCollection } from "../../core/wire.ts";
import { readCollectionCursor, type WritePageOptions, writePageToCollection } from "./collections.ts";

interface Item {
  id: number;
}
type Collection = PagedCollection<"items", Item>;

const items = (...ids: number[]) => ids.map((id) => ({ id }));

// Dropped pages log a warning, and some rows expect a drop.
beforeEach(() => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
});
afterEach(() => {
  vi.restoreAllMocks();
});

/**
 * A page is awaited here, so a write has to name "b" or overwrite.
 */
const half: Collection = { items: items(1, 2), cursor: "b" };
/**
 * The null cursor marks the end and reads back as "", which matches a request without a cursor;
 * that is how the last row starts over.
 */
const full: Collection = { items: items(1, 2), cursor: null };

it.each<[string, Collection | null, { items?: Item[]; cursor?: string }, WritePageOptions<Item>, Collection]>(
  [
    ["starts a collection", null, { items: items(1), cursor: "a" }, {}, { items: items(1), cursor: "a" }],
    [
      "appends the next page",
      half,
      { items: items(2, 3), cursor: "" },
      { requestCursor: "b" },
      { items: items(1, 2, 2, 3), cursor: null },
    ],
    [
      "appends without repeats",
      half,
      { items: items(2, 3, 3), cursor: "c" },
      { requestCursor: "b", dedupeBy: "id" },
      { items: items(1, 2, 3), cursor: "c" },
    ],
    [
      "takes what a first page repeats once",
      null,
      { items: items(1, 2, 1), cursor: "a" },
      { dedupeBy: "id" },
      { items: items(1, 2), cursor: "a" },
    ],
    ["takes only the cursor of an empty page", half, {}, { requestCursor: "b" }, full],
    ["drops a page that another one overtook", half, { items: items(9) }, { requestCursor: "a" }, half],
    ["drops a first page when a second one is awaited", half, { items: items(9) }, {}, half],
    [
      "always writes a reload",
      half,
      { items: items(9) },
      { overwrite: true },
      { items: items(9), cursor: null },
    ],
    ["starts over after the last page", full, { items: items(9) }, {}, { items: items(9), cursor: null }],
  ],
)("%s", (_name, stored, page, options, expected) => {
  const $single = new Signal.State<Collection | null>(stored);
  // Compares by identity: rows that expect a drop pass the stored object itself, so an equal copy
  // there would count as a write.
  const isWritten = expected !== stored;
  expect(writePageToCollection($single, "items", page, options)).toBe(isWritten);
  expect($single.get()).toEqual(expected);

  const $map = new SignalMap<string, Collection>(stored ? [["key", stored]] : []);
  expect(writePageToCollection($map, "items", page, { ...options, key: "key" })).toBe(isWritten);
  expect($map.get("key")).toEqual(expected);
  expect(readCollectionCursor($map, "key")).toBe(expected.cursor ?? "");
});
