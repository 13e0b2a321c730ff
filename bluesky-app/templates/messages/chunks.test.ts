import { expect, it } from "vitest";
import { Chunks } from "./chunks.ts";

const range = (from: number, to: number) =>
  Array.from({ length: to - from }, (_, position) => ({ key: String(from + position) }));

it("keeps every row in its piece while the list grows at both ends", () => {
  const chunks = new Chunks();
  const before = new Map(
    chunks.divide(range(100, 190)).flatMap(({ key, rows }) => rows.map((row) => [row.key, key])),
  );
  const after = chunks.divide(range(0, 300));
  expect(after.flatMap(({ rows }) => rows)).toEqual(range(0, 300));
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
  chunks.divide([b!]);
  const divided = chunks.divide([a!, b!, c!]);
  expect(divided.flatMap(({ rows }) => rows)).toEqual([a, b, c]);
  expect(new Set(divided.map(({ key }) => key)).size).toBe(divided.length);
});
