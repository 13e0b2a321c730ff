/*
 * Checks how a year's posts are sorted into months and days, and how addresses, offsets and the
 * default year are read. The posts hold just the fields that the summary reads, and each call that
 * depends on today gets a fixed date, so the results don't change with the clock.
 */
import { expect, it, vi } from "vitest";
import type { YearPost } from "./yearArchive.ts";
import { formatOffset, getDefaultYear, parseMonth, parseYear, summarizeMonths } from "./yearPosts.ts";

vi.mock("../../core/api/features.ts", () => ({ supportsNativeQuote: () => true }));

const createPost = (createdAt: Date, more: object = {}) =>
  ({
    id: String(createdAt.getTime()),
    createdAt: createdAt.toISOString(),
    mediaAttachments: [],
    favouritesCount: 0,
    reblogsCount: 0,
    repliesCount: 0,
    ...more,
  }) as unknown as YearPost;

// The dates are made in local time and stored as UTC text, so the first and last second of
// February must find their way back to days 1 and 28 in any time zone.
it("puts a year's posts into the days on which they were written here", () => {
  const picture = { mediaAttachments: [{ id: "m", previewUrl: "https://a.example/m.png" }] };
  const months = summarizeMonths(
    [
      createPost(new Date(2026, 1, 1, 0, 0, 0)),
      createPost(new Date(2026, 1, 28, 23, 59, 59), { inReplyToId: "1" }),
      createPost(new Date(2026, 7, 3, 9), { reblog: createPost(new Date(), picture), ...picture }),
      createPost(new Date(2026, 7, 4, 9), picture),
      createPost(new Date(2026, 7, 4, 10), { ...picture, favouritesCount: 2 }),
    ],
    2026,
    true,
  );
  // February 2026 begins on a Sunday and needs no empty cells; August begins on a Saturday and
  // needs six.
  expect(months.map(({ month, count, emptyCells }) => [month, count, emptyCells])).toEqual([
    [1, 2, 0],
    [7, 3, 6],
  ]);
  expect(months[0]?.heatmap.filter(({ count }) => count > 0).map(({ day, reply }) => [day, reply])).toEqual([
    [1, 0],
    [28, 1],
  ]);
  // Day 3 stays empty because a boost never gives a picture; on day 4 the post with two favourites
  // beats the one with none.
  expect(
    months[1]?.mediaGrid.flatMap(({ day, post }) => (post ? [[day, post.favouritesCount]] : [])),
  ).toEqual([[4, 2]]);
});

it("reads addresses, offsets and January as people mean them", () => {
  const now = new Date(2026, 5, 1);
  expect(["2004", "2005", "2026", "2027", "", null].map((text) => parseYear(text, now))).toEqual([
    undefined,
    2005,
    2026,
    undefined,
    undefined,
    undefined,
  ]);
  expect(["0", "11", "12", "", "1.5"].map(parseMonth)).toEqual([0, 11, undefined, undefined, undefined]);
  expect([-330, 300, 0].map(formatOffset)).toEqual(["UTC+5:30", "UTC-5", "UTC+0"]);
  expect([30, 31].map((day) => getDefaultYear(new Date(2026, 0, day)))).toEqual([2025, 2026]);
});
