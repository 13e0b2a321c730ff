/*
 * Checks which readers a write to the reactive collections wakes, and what the collections hold
 * afterwards. `watchReads` wraps each read in a computed cell and returns a function that makes
 * one change and names the cells that reran, so the expected lists show how finely each collection
 * divides its subscriptions. The computed map is checked by counting calls of its function
 * instead.
 */
import { expect, test, vi } from "vitest";
import { ComputedMap, Signal, SignalArray, SignalMap, SignalSet } from "../signals.ts";

/** Counts how often a reader has to look again: a computed cell reruns only when what it read was notified. */
function watchReads(reads: Record<string, () => unknown>) {
  const readers = Object.entries(reads).map(([name, read]) => {
    let runs = 0;
    const cell = new Signal.Computed(() => {
      read();
      // A new number at every rerun makes the rerun visible in the cell's value, whatever `read`
      // gave.
      return ++runs;
    });
    cell.get();
    return { name, cell };
  });
  const runs = new Map(readers.map(({ name, cell }) => [name, cell.get()]));
  /** The names of the readers that the change reached. */
  return (change: () => unknown): string[] => {
    change();
    // Computed cells are lazy: this `get` is what makes a cell rerun, if a pulse that it read was
    // notified.
    const reached = readers.filter(({ name, cell }) => cell.get() !== runs.get(name));
    for (const { name, cell } of reached) runs.set(name, cell.get());
    return reached.map(({ name }) => name);
  };
}

test("a map tells only the readers of the key, and those of the whole", () => {
  const map = new SignalMap<string, string | null>([["a", "first"]]);
  const reachedBy = watchReads({
    a: () => map.get("a"),
    b: () => map.has("b"),
    size: () => map.size,
    list: () => [...map],
  });
  // Storing an equal value notifies as well, since the map compares nothing.
  expect(reachedBy(() => map.set("a", "first"))).toEqual(["a", "size", "list"]);
  expect(reachedBy(() => map.set("b", null))).toEqual(["b", "size", "list"]);
  // `get` gives null both for a stored null and for a missing key; only `has` tells them apart.
  expect([map.get("b"), map.has("b"), map.get("missing")]).toEqual([null, true, null]);
  expect(reachedBy(() => map.delete("a"))).toEqual(["a", "size", "list"]);
  expect(reachedBy(() => map.delete("a"))).toEqual(["a", "size", "list"]);
  expect(reachedBy(() => map.clear())).toEqual(["a", "b", "size", "list"]);
  // The entry "a" is gone by now, but its pulse is still there, so its reader hears of the new
  // entry.
  expect(reachedBy(() => map.set("a", "again"))).toEqual(["a", "size", "list"]);
  expect([...map.entries()]).toEqual([["a", "again"]]);
});

test("a set tells only the readers of the value, and those of the whole", () => {
  const set = new SignalSet(["a"]);
  const reachedBy = watchReads({ a: () => set.has("a"), b: () => set.has("b"), size: () => set.size });
  expect(reachedBy(() => expect(set.add("a")).toBe(set))).toEqual(["a", "size"]);
  expect(reachedBy(() => expect(set.delete("b")).toBe(false))).toEqual(["b", "size"]);
  expect(reachedBy(() => set.clear())).toEqual(["a", "b", "size"]);
  expect(set.size).toBe(0);
});

test("a list tells all of its readers of every write, also of one without effect", () => {
  const initial = [1, 2, 3];
  const list = new SignalArray(initial);
  const reachedBy = watchReads({ list: () => list.slice() });
  const writes: [change: () => unknown, result: unknown, content: number[]][] = [
    [() => list.push(4, 5), 5, [1, 2, 3, 4, 5]],
    [() => list.splice(1, 2, 9), [2, 3], [1, 9, 4, 5]],
    [() => list.splice(2), [4, 5], [1, 9]],
    [() => list.set(0, 7), undefined, [7, 9]],
    [() => list.clear(), undefined, []],
    [() => list.pop(), undefined, []],
    [() => list.replace(initial), undefined, [1, 2, 3]],
  ];
  for (const [change, result, content] of writes) {
    expect(reachedBy(() => expect(change()).toEqual(result))).toEqual(["list"]);
    expect([...list]).toEqual(content);
  }
  list.push(4);
  // The list works on copies, so the later `push` leaves the source array as it was.
  expect(initial).toEqual([1, 2, 3]);
});

test("a computed map works out each key once until what that key read changes", () => {
  const posts = new SignalMap([["a", 1]]);
  const compute = vi.fn((key: string) => (posts.get(key) ?? 0) * 2);
  const doubled = new ComputedMap(compute);
  expect([doubled.get("a"), doubled.get("a"), doubled.get("b")]).toEqual([2, 2, 0]);
  posts.set("b", 5);
  expect([doubled.get("a"), doubled.get("b")]).toEqual([2, 10]);
  // Three calls for five reads: "a" is served from its cell, and only "b" is worked out anew,
  // since only its pulse was notified.
  expect(compute.mock.calls).toEqual([["a"], ["b"], ["b"]]);
});
