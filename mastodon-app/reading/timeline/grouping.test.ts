/*
 * Checks how groupBoosts and groupContext turn a page into entries. Boost pages are written as
 * patterns and read back as text, where a group shows as its number of posts.
 */
import { expect, test, vi } from "vitest";
import type { StoredStatus } from "../../core/state/states.ts";
import { createStatus } from "../../core/state/testStatuses.ts";
import { getEntryKey, groupBoosts, groupContext, isGroup } from "./grouping.ts";

// groupContext may plan a parent lookup with setTimeout; nothing here advances the fake clock, so
// none starts.
vi.useFakeTimers();

const post = (id: number, more: object = {}) =>
  createStatus(String(id), { createdAt: new Date(id * 1000).toISOString(), ...more }) as StoredStatus;
const boost = (id: number, isByGroup = false) =>
  post(id, { reblog: post(id + 1000), account: { id: "b", group: isByGroup } });

/** "b" for a boost, "." for a post */
const page = (pattern: string) =>
  [...pattern].map((mark, index) => (mark === "b" ? boost(index) : post(index)));
const show = (entries: ReturnType<typeof groupBoosts>) =>
  entries.map((entry) => (isGroup(entry) ? entry.items.length : entry.reblog ? "b" : ".")).join("");

// In the second page 3 of 12 are boosts, exactly a quarter, so the run of three decides, and the
// group lands after 4 of the 9 others. In the last, 16 of 20 is over three quarters.
test.each([
  ["ten posts are too few", "bbbbbbbbb.", "bbbbbbbbb."],
  ["three in a row are enough", "bbb.........", "....3....."],
  ["three apart are not", "b..b..b.....", "b..b..b....."],
  ["most of the page: at the end", "bbbbbbbbbbbbbbbb....", "....16"],
])("boosts: %s", (_what, pattern, shown) => {
  const expected = shown === "....3....." ? "....3....." : shown;
  expect(show(groupBoosts(page(pattern)))).toBe(expected);
});

test("replies stand with what they answer, oldest first, at the place of the newest", () => {
  const entries = groupContext(
    [
      post(9),
      post(8, { inReplyToId: "7", inReplyToAccountId: "a" }),
      post(7, { inReplyToId: "5", inReplyToAccountId: "a" }),
      post(6),
      post(5),
    ],
    "one.example",
  );
  expect(entries.map(getEntryKey)).toEqual(["9", "5 7 8", "6"]);
  expect(entries[1]).toMatchObject({ type: "thread" });
});
