import { expect, test } from "vitest";
import {
  batch,
  buildQueryString,
  deepClone,
  groupBy,
  maxBy,
  shallowEquals,
  sortBy,
  unique,
} from "../utils.ts";

const posts = [
  { id: 1, author: "bo", likes: 10 },
  { id: 2, author: "al", likes: 9 },
  { id: 3, author: "bo", likes: 10 },
  { id: 4, author: "cy", likes: 100 },
];
const ids = (items: { id: number }[]) => items.map(({ id }) => id);

test("the first of each key survives", () => {
  expect(unique([3, 1, 3, 2, 1])).toEqual([3, 1, 2]);
  expect(ids(unique(posts, { by: "author" }))).toEqual([1, 2, 4]);
  expect(ids(unique(posts, { by: ({ likes }) => likes > 50 }))).toEqual([1, 4]);
});

test("groups come in order of appearance", () => {
  expect([...groupBy(posts, "author")].map(([author, group]) => [author, ids(group)])).toEqual([
    ["bo", [1, 3]],
    ["al", [2]],
    ["cy", [4]],
  ]);
});

test("sorting is numeric, stable in both directions, and leaves the input alone", () => {
  expect(ids(sortBy(posts, "likes"))).toEqual([2, 1, 3, 4]);
  expect(ids(sortBy(posts, ({ likes }) => likes, { direction: "desc" }))).toEqual([4, 1, 3, 2]);
  expect(ids(posts)).toEqual([1, 2, 3, 4]);
  expect(() => sortBy(posts, "id", { direction: "up" as "asc" })).toThrow("Invalid direction: up");
});

test("the greatest is the first of equals, and null of nothing", () => {
  expect(maxBy(posts.slice(0, 3), "likes")?.id).toBe(1);
  expect(maxBy([], () => 0)).toBeNull();
});

test("slices of a size", () => {
  expect(batch([1, 2, 3, 4, 5], 2)).toEqual([[1, 2], [3, 4], [5]]);
  expect(batch([], 2)).toEqual([]);
});

const shared = {};
test.each<[unknown, unknown, boolean]>([
  [{ a: 1, b: shared }, { b: shared, a: 1 }, true],
  [{ a: {} }, { a: {} }, false],
  [{ a: 1 }, { a: 1, b: 2 }, false],
  [0, 0, true],
  [null, undefined, false],
  [null, {}, false],
])("shallowEquals(%j, %j) is %s", (a, b, isEqual) => {
  expect(shallowEquals(a, b)).toBe(isEqual);
});

test("a clone shares nothing with its original", () => {
  const original = { list: [{ text: "a" }], none: null };
  const clone = deepClone(original);
  expect(clone).toEqual(original);
  expect(clone.list[0]).not.toBe(original.list[0]);
});

test("a list adds its field once per element", () => {
  expect(buildQueryString({ q: "a b&c", actors: ["x", "y"], limit: 3, none: [] })).toBe(
    "q=a+b%26c&actors=x&actors=y&limit=3",
  );
  expect(buildQueryString({})).toBe("");
});
