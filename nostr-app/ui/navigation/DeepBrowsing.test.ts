/*
 * Feeds sequences of scroll positions through the scroll rule and checks the final answer.
 */
import { expect, test } from "vitest";
import { followScroll } from "./DeepBrowsing.tsx";

test.each([
  ["steps of 30 px down", 790, [820, 850], true],
  ["steps of 15 px down", 790, [805, 820], false],
  ["small steps back", 800, [900, 885, 870], true],
  ["a large step back", 800, [900, 870], false],
  ["not far from the top", 0, [400, 800], false],
  ["back near the top", 800, [1000, 990, 800], false],
])("deep browsing after %s", (_, first, tops, isDeep) => {
  const start = { deepBrowsing: false, lastScrollTop: first };
  // `reduce` also passes index and array, which `followScroll` ignores.
  expect(tops.reduce(followScroll, start).deepBrowsing).toBe(isDeep);
});
