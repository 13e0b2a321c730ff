/*
 * Checks how a list of rows is divided into keyed pieces across repeated calls on one object. Rows
 * have to keep their order, their piece and, while unchanged, their identity; pieces need distinct
 * keys and hold at most 40 rows.
 */
import { expect, it } from "vitest";
import { Chunks } from "./chunks.ts";

const makeRow = (key: string, input = "") => ({ key, inputs: [input], draw: () => null });
const range = (from: number, to: number) =>
  Array.from({ length: to - from }, (_, position) => makeRow(String(from + position)));

it("keeps every row in its piece while the list grows at both ends", () => {
  const chunks = new Chunks();
  // Maps each row's key to the key of its piece, for comparison after 100 rows are added in front
  // and 110 behind.
  const before = new Map(
    chunks.divide(range(100, 190)).flatMap(({ key, rows }) => rows.map((row) => [row.key, key])),
  );
  const after = chunks.divide(range(0, 300));
  expect(after.flatMap(({ rows }) => rows.map(({ key }) => Number(key)))).toEqual([...Array(300).keys()]);
  expect(new Set(after.map(({ key }) => key)).size).toBe(after.length);
  expect(Math.max(...after.map(({ rows }) => rows.length))).toBe(40);
  for (const { key, rows } of after) {
    for (const row of rows) if (before.has(row.key)) expect(key).toBe(before.get(row.key));
  }
});

it("gives parted rows pieces of their own", () => {
  const chunks = new Chunks();
  const [a, b, c] = range(0, 3);
  chunks.divide([a!, c!]);
  // Dividing b alone comes between, so the last call puts it amid two rows that shared a division
  // without it.
  chunks.divide([b!]);
  const divided = chunks.divide([a!, b!, c!]);
  expect(divided.flatMap(({ rows }) => rows)).toEqual([a, b, c]);
  expect(new Set(divided.map(({ key }) => key)).size).toBe(divided.length);
});

it("gives back the row of last time until something about it has changed", () => {
  const chunks = new Chunks();
  const [before] = chunks.divide([makeRow("a"), makeRow("b", "old")]);
  const [after] = chunks.divide([makeRow("a"), makeRow("b", "new")]);
  // Every makeRow call creates a new draw function, so the reuse can't depend on that.
  expect(after?.rows[0]).toBe(before?.rows[0]);
  expect(after?.rows[1]).not.toBe(before?.rows[1]);
});
