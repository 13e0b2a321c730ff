/*
 * Checks how events fall into groups when the current week reaches back into the previous month.
 */
import { expect, test } from "vitest";
import { createFakeEvent } from "../../../services/events/createFakeEvent.ts";
import { groupNotificationsByTime } from "./groupNotificationsByTime.ts";

const at = (...date: [number, number, number, number?]) =>
  createFakeEvent({ created_at: new Date(...date).getTime() / 1000 });

test("a week that began in the last month comes before the month", () => {
  // A Thursday.
  const now = new Date(2026, 9, 1, 12);
  // Months count from 0, so this week began on Sunday 27 September; 23:00 on the 26th is already
  // earlier.
  const events = [at(2026, 9, 1), at(2026, 8, 30, 23), at(2026, 8, 27), at(2026, 8, 26, 23)];
  expect(groupNotificationsByTime(events, now).map(({ key, items }) => [key, items.length])).toEqual([
    ["today", 1],
    ["week", 2],
    ["earlier", 1],
  ]);
});
