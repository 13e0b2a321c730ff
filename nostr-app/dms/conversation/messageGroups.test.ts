/*
 * Tests how messages fall into groups, how reactions are summed up, how a time is written and
 * which messages need all the width. These are plain functions, and `now` is passed in, so the
 * tests need neither storage nor the real clock.
 */
import { expect, test } from "vitest";
import { lookupMessage } from "../../i18n/lookupMessage.ts";
import { formatDmTime } from "./formatDmTime.ts";
import { isWideMessage } from "./isWideMessage.ts";
import { groupMessages, summarizeReactions } from "./messageGroups.ts";
import { ADA, BO, createMessage } from "./testMessages.ts";

test("a pause of more than five minutes gets a time, another sender only a new group", () => {
  // Exactly 300 seconds after the first is no pause yet, but 301 after the second is. The answer
  // comes one second later, so it gets a group without a time.
  const messages = [
    createMessage("first", { at: 0 }),
    createMessage("soon", { at: 300 }),
    createMessage("late", { at: 601 }),
    createMessage("answer", { at: 602, from: ADA }),
  ];
  const groups = groupMessages(messages, ADA);
  expect(groups.map(({ items, showTime, isOwn }) => [items.length, showTime, isOwn])).toEqual([
    [2, true, false],
    [1, true, false],
    [1, false, true],
  ]);
});

test("likes in all their forms are one chip", () => {
  const react = (id: string, from: string, content: string) =>
    createMessage(id, { at: 0, from, content, reactsTo: "m" });
  // Empty content counts as `+`, so three of the four fall together, and ADA's own marks that
  // chip.
  const reactions = [react("1", BO, "+"), react("2", BO, ""), react("3", BO, "🔥"), react("4", ADA, "+")];
  expect(summarizeReactions(reactions, ADA)).toEqual([
    { emoji: "+", count: 3, hasOwn: true },
    { emoji: "🔥", count: 1, hasOwn: false },
  ]);
});

test.each([
  ["2026-03-11T09:05", "09:05"],
  ["2026-03-10T23:59", "Yesterday 23:59"],
  // Less than seven days ago, although it is today's weekday.
  ["2026-03-04T12:30", "Wednesday 12:30"],
  ["2026-03-04T11:00", /^(?!Wednesday).+ 11:00$/],
  ["2025-03-04T11:00", /2025.* 11:00$/],
  ["2026-03-12T08:00", "Thursday 08:00"],
])("%s reads %s", (date, text) => {
  // Neither date names a zone, so both are local and the hours come out as written wherever this
  // runs.
  const written = formatDmTime(Date.parse(date) / 1000, lookupMessage, new Date("2026-03-11T12:00"));
  if (typeof text === "string") expect(written).toBe(text);
  else expect(written).toMatch(text);
});

test.each([
  ["just words", false],
  ["https://a.example/one.png https://a.example/two.jpg", false],
  ["look: https://a.example/one.png", true],
  ["HTTPS://a.example", true],
  ["nostr:nevent1abc", true],
])("%s takes all the width: %s", (content, isWide) => {
  expect(isWideMessage(createMessage("m", { at: 0, content }))).toBe(isWide);
});
