import { expect, test } from "vitest";
import { WaitingNotices } from "./waitingNotices.ts";

test("a relay that sends thousands of messages at once holds up no other one", () => {
  const waiting = new WaitingNotices();
  for (let count = 0; count < 10_000; count++) waiting.add([1, "message", String(count)]);
  waiting.add([2, "message", "honest"]);
  waiting.add([2, "close"]);
  const turn = waiting.takeTurn();
  expect(turn.filter(([id]) => id === 2)).toEqual([
    [2, "message", "honest"],
    [2, "close"],
  ]);
  expect(turn.filter(([id]) => id === 1).map(([, , data]) => data)).toEqual(
    Array.from({ length: turn.length - 2 }, (_, count) => String(count)),
  );
});

test("messages of millions of characters come to the page one at a time, and no socket fills the memory", () => {
  const waiting = new WaitingNotices();
  const text = "x".repeat(10_000_000);
  const answers = Array.from({ length: 12 }, () => waiting.add([1, "message", text]));
  expect(answers.indexOf(false)).toBeGreaterThan(5);
  expect(waiting.takeTurn()).toHaveLength(1);
  waiting.forget(1);
  expect(waiting.takeTurn()).toEqual([]);
  expect(waiting.add([1, "message", text])).toBe(true);
});
