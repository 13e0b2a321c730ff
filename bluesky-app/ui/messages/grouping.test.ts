import { expect, it, test } from "vitest";
import type { MessageView, SystemMessageView } from "../../core/wire.ts";
import { getDayName, groupMessageGroupsByDay, groupMessages, type MessageEntry } from "./grouping.ts";

/** Sent at that local time. */
const at = (time: string, day = 5) => {
  const [hour, minute, second = 0] = time.split(":").map(Number);
  return new Date(2026, 0, day, hour, minute, second).toISOString();
};
const say = (id: string, did: string, sentAt: string, members: object = {}) =>
  ({ id, sender: { did }, sentAt, text: id, ...members }) as MessageView;
const event = (id: string, sentAt: string) =>
  ({ $type: "chat.bsky.convo.defs#systemMessageView", id, sentAt }) as SystemMessageView;
const ids = (entries: readonly MessageEntry[]) =>
  entries.map((entry) =>
    "messages" in entry ? entry.messages.map(({ id }) => id).join("") : entry.systemMessage.id,
  );

it.each([
  [
    "a short pause keeps a group together",
    [say("a", "me", at("9:00")), say("b", "me", at("9:05:59"))],
    ["ab"],
  ],
  ["a longer one parts it", [say("a", "me", at("9:00")), say("b", "me", at("9:06"))], ["a", "b"]],
  [
    "every pause counts from the message before it",
    [say("a", "me", at("9:00")), say("b", "me", at("9:05")), say("c", "me", at("9:10"))],
    ["abc"],
  ],
  ["another sender parts it", [say("a", "me", at("9:00")), say("b", "you", at("9:00"))], ["a", "b"]],
  [
    "a reply begins a group that others join",
    [
      say("a", "me", at("9:00")),
      say("b", "me", at("9:00"), { replyTo: { id: "x" } }),
      say("c", "me", at("9:01")),
    ],
    ["a", "bc"],
  ],
  [
    "an event parts it",
    [say("a", "me", at("9:00")), event("!", at("9:00")), say("b", "me", at("9:01"))],
    ["a", "!", "b"],
  ],
])("%s", (_, messages, expected) => {
  expect(ids(groupMessages(messages, "me"))).toEqual(expected);
});

it("a group belongs to the day on which it ended", () => {
  const groups = groupMessages(
    [
      say("a", "me", at("12:00")),
      say("b", "me", at("23:58")),
      say("c", "me", at("0:01", 6)),
      say("d", "you", at("0:02", 6)),
    ],
    "me",
  );
  const days = groupMessageGroupsByDay(groups);
  expect(days.map(({ date, messageGroups }) => [date.getDate(), ids(messageGroups)])).toEqual([
    [5, ["a"]],
    [6, ["bc", "d"]],
  ]);
});

test.each([
  ["2024-03-13T00:10", "Today"],
  ["2024-03-12T23:50", "Tuesday"],
  ["2024-03-07T00:00", "Thursday"],
  ["2024-03-06T23:50", "Wednesday, March 6, 2024"],
  ["2023-03-14T12:00", "Tuesday, March 14, 2023"],
])("on a Wednesday, %s is headed %j", (date, name) => {
  expect(getDayName(new Date(date), new Date("2024-03-13T08:00"))).toBe(name);
});
