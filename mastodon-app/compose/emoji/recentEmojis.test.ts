/*
 * Checks the order, the limit and the weeding of the recently used emoji, through the same store
 * that the picker uses. Each choice is written as one letter, so a whole history reads as a word.
 */
import { beforeEach, expect, test } from "vitest";
import { saveAccount, setCurrentAccountID } from "../../core/storage/accounts.ts";
import { createAccount, stubStorage } from "../../core/storage/testStorage.ts";
import type { CustomEmoji } from "./customEmojis.ts";
import { getRecentEmojis, noteRecentEmoji } from "./recentEmojis.ts";

const createEmoji = (shortcode: string) =>
  ({ shortcode, url: `https://a.example/${shortcode}` }) as CustomEmoji;
const offered = "abcdefghijkl".split("").map(createEmoji);
const choose = (codes: string, from = offered) => {
  for (const code of codes) noteRecentEmoji(createEmoji(code), from);
};
const read = () =>
  getRecentEmojis()
    .map(({ shortcode }) => shortcode)
    .join("");

beforeEach(async () => {
  // The stub has to be in place before the account is saved, and the list belongs to the current
  // account.
  stubStorage();
  await saveAccount(createAccount("1", "a.example"));
  setCurrentAccountID("1", "a.example");
});

test("the ten emoji used last stay, the newest first and none twice", () => {
  // Eleven choices for ten places: a, the oldest, drops out.
  choose("abcdefghijk");
  expect(read()).toBe("kjihgfedcb");
  // Choosing d again moves it to the front and pushes nothing out.
  choose("d");
  expect(read()).toBe("dkjihgfecb");
});

test("an emoji that the server has taken away goes with the next choice", () => {
  choose("abc");
  // With b no longer offered, choosing a rewrites the list without it, while c stays.
  choose(
    "a",
    offered.filter(({ shortcode }) => shortcode !== "b"),
  );
  expect(read()).toBe("ac");
});
