import { expect, test } from "vitest";
import { ADA, BO, createMessage } from "../conversation/testMessages.ts";
import { readChatHistory, writeChatHistory } from "./chatHistoryFile.ts";

const id = (letter: string) => letter.repeat(64);

test("what is written can be read, but for what was deleted", () => {
  const deleted = [createMessage(id("1"), { at: 5 }), createMessage(id("4"), { at: 7 })];
  const message = createMessage(id("2"), { at: 9 });
  const unsent = { ...createMessage(id("3"), { at: 9, from: ADA }), sendState: "sending" as const };
  const forged = { ...createMessage(id("5"), { at: 9 }), verified: false };
  const conversation = { pubkey: BO, deletedAt: 5, deletedIds: [id("4")] };
  const { text, count } = writeChatHistory(ADA, [...deleted, message, unsent, forged], [conversation]);
  expect(count).toBe(3);
  expect(readChatHistory(`${text}\r\n\n`)).toEqual({
    messages: [
      message.decryptedRumor,
      { ...unsent.decryptedRumor, sendState: "failed" },
      { ...forged.decryptedRumor, verified: false },
    ],
    skippedCount: 0,
  });
});

test.each([
  ["no JSON", "{"],
  ["an empty object", "{}"],
  ["another kind", { kind: 4 }],
  ["no date", { created_at: 0 }],
  ["tags of another form", { tags: [["p", 1]] }],
  ["an id of another form", { id: 7 }],
  ["a date far ahead", { created_at: 3e12 }],
])("a line with %s is skipped alone", (_, change) => {
  const good = createMessage(id("3"), { at: 5, content: "" }).decryptedRumor;
  const bad = typeof change === "string" ? change : JSON.stringify({ ...good, ...change });
  expect(readChatHistory(`${bad}\n${JSON.stringify(good)}`)).toEqual({ messages: [good], skippedCount: 1 });
});
