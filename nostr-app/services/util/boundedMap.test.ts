/*
 * Checks the order in which entries leave the map, what onDelete is told, and which sizes are
 * refused.
 */
import { expect, test, vi } from "vitest";
import { BoundedMap } from "./boundedMap.ts";

test("what was not used for the longest time goes first", () => {
  const onDelete = vi.fn();
  const map = new BoundedMap<string, number | undefined>({ maxSize: 2, onDelete });
  map.set("a", 1).set("b", 2);
  expect(map.get("a")).toBe(1);
  // Unlike get, has leaves the order alone: b stays the oldest and makes room for c.
  expect(map.has("b")).toBe(true);
  map.set("c", undefined);
  expect([...map]).toEqual([
    ["a", 1],
    ["c", undefined],
  ]);
  expect(onDelete.mock.calls).toEqual([[2, "b"]]);

  // The same value again only moves a to the end, and onDelete stays silent. Another value, as
  // with 5 below, reports the old one.
  map.set("a", 1);
  expect(onDelete).toHaveBeenCalledTimes(1);
  expect([...map.keys()]).toEqual(["c", "a"]);
  map.set("a", 5);
  expect(onDelete).toHaveBeenLastCalledWith(1, "a");
  map.clear();
  // Skips the two earlier calls, for b pushed out and for the replaced 1.
  expect(onDelete.mock.calls.slice(2)).toEqual([
    [undefined, "c"],
    [5, "a"],
  ]);
});

test("reading on the way through the map neither repeats nor skips an entry", () => {
  const map = new BoundedMap<string, number>({ maxSize: 3 });
  map.set("a", 1).set("b", 2).set("c", 3);
  const seen: string[] = [];
  map.forEach((_, key) => {
    map.get(key);
    seen.push(key);
  });
  expect(seen).toEqual(["a", "b", "c"]);
});

test.each([0, 1.5, -3])("a map for %d entries can't be made", (maxSize) => {
  expect(() => new BoundedMap({ maxSize })).toThrow(
    new RangeError("BoundedMap maxSize must be a positive integer"),
  );
});
