/*
 * Checks when the mentions get a page of their own, and that days are divided by the reader's time
 * zone and not by UTC.
 */
import { expect, test } from "vitest";
import { arrangeByDay, wantsMentionsPage } from "./arrangeNotifications.ts";
import type { DisplayGroup } from "./groupNotifications.ts";

/**
 * Mentions come first, and the dates repeat after twenty days, so no day gathers many by accident.
 */
const list = (count: number, mentions: number, more: DisplayGroup = {}): DisplayGroup[] =>
  Array.from({ length: count }, (_, index) => ({
    type: index < mentions ? "mention" : "favourite",
    createdAt: `2026-03-${String(4 + (index % 20)).padStart(2, "0")}T12:00:00.000Z`,
    ...more,
  }));

// Twelve of forty is 0.30, below the share of 0.33; twenty is 0.50. The 31s just pass the limit of
// 30.
test.each([
  ["twelve mentions of forty", list(40, 12), true],
  ["twenty of forty", list(40, 20), false],
  ["a crowd in one line", [...list(40, 20), { type: "favourite", notificationsCount: 31 }], true],
  ["thirty-one mentions in a day", list(31, 31, { createdAt: "2026-03-04T12:00:00.000Z" }), true],
])("%s", (_what, groups, expected) => {
  expect(wantsMentionsPage(groups)).toBe(expected);
});

test.each(["America/New_York", "Asia/Tokyo"])("days are those of the reader in %s", (zone) => {
  const before = process.env.TZ;
  process.env.TZ = zone;
  // Months count from zero: this is 8 March, nine in the morning.
  const now = new Date(2026, 2, 8, 9);
  const at = (day: number, hour: number) => ({ createdAt: new Date(2026, 2, day, hour).toISOString() });
  const sections = arrangeByDay([at(7, 23), at(7, 1), at(5, 12)], now);
  expect(sections.map(({ day, groups }) => [day, groups.length])).toEqual([
    ["today", 0],
    ["yesterday", 2],
    ["earlier", 1],
  ]);
  process.env.TZ = before;
});
