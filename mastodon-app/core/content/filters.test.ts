/*
 * Checks how the filter results of a post become one decision for a place, and which posts a list
 * then keeps. The results are built with just the fields that the decision reads; time and storage
 * are replaced where a test depends on them.
 */
import type { mastodon } from "masto";
import { afterEach, expect, it, vi } from "vitest";
import { stubStorage } from "../storage/testStorage.ts";
import { filterStatuses, isFiltered } from "./filters.ts";

type Filter = Partial<mastodon.v2.Filter>;

/**
 * Applies at home and never runs out, unless the second argument says otherwise.
 */
const match = (title: string, more: Filter = {}) =>
  ({ filter: { title, context: ["home"], expiresAt: null, ...more } }) as mastodon.v1.FilterResult;
const [hide, blur, warn, silent] = [
  match("H", { filterAction: "hide" }),
  match("B", { filterAction: "blur" }),
  match("W", { filterAction: "warn" }),
  match("S"),
];

afterEach(() => {
  vi.useRealTimers();
});

// Hiding wins over everything. Blurring needs all filters to ask for it, so one without an action
// turns it into a warning, though alone it decides nothing.
it.each([
  [[], false],
  [[silent], false],
  [[warn, hide], { action: "hide" }],
  [[blur, blur], { action: "blur", titles: ["B", "B"], titlesStr: "B • B" }],
  [[blur, warn], { action: "warn", titles: ["B", "W"], titlesStr: "B • W" }],
  [[blur, silent], { action: "warn", titles: ["B", "S"], titlesStr: "B • S" }],
  [[match("P", { filterAction: "warn", context: ["public"] })], false],
])("decides by all filters that apply in a place", (results, decision) => {
  expect(isFiltered(results, "home")).toEqual(decision);
});

// In turn: no list, no list again, a result that is null, and a context that is no list.
it.each(["7", "{}", "[null]", '[{"filter":{"context":7}}]'])(
  "decides nothing by %s from a server",
  (results) => {
    expect(isFiltered(JSON.parse(results), "home")).toBe(false);
  },
);

it("lets a filter run out while the page is open, and else gives the same decision", () => {
  vi.useFakeTimers({ now: 0 });
  const ask = () =>
    isFiltered([match("W", { filterAction: "warn", expiresAt: "1970-01-01T00:00:10Z" })], "home");
  const decision = ask();
  expect(decision).toMatchObject({ titles: ["W"] });
  // The same object, not just an equal one.
  expect(ask()).toBe(decision);
  // A filter has run out at the very moment it names, not only after it.
  vi.setSystemTime(10_000);
  expect(ask()).toBe(false);
});

it("leaves hidden posts out of a list, but none of the user's own", () => {
  stubStorage();
  // The user's ID has to be stored before filtering, or the post by "me" would be left out like
  // that of "a".
  sessionStorage.setItem("currentAccount", "me");
  const createPost = (id: string, filtered?: mastodon.v1.FilterResult[]) => ({
    account: { id } as mastodon.v1.Account,
    filtered,
  });
  const posts = [createPost("a", [hide]), createPost("me", [hide]), createPost("b", [warn]), createPost("c")];
  expect(filterStatuses(posts, "home").map(({ account }) => account.id)).toEqual(["me", "b", "c"]);
  // The filters name only home, so elsewhere even the posts hidden there stay.
  expect(filterStatuses(posts, "public")).toHaveLength(4);
  expect(filterStatuses(posts)).toBe(posts);
  expect(filterStatuses(null, "home")).toEqual([]);
});
