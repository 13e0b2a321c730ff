import { expect, test } from "vitest";
import { detectLanguage } from "./detectLanguage.ts";

test.each([
  [undefined, null],
  [`https://one.example/en wss://two.example #english 🙂 nostr:npub1${"q".repeat(58)}`, null],
  ["someone@mail.example", null],
  ["Hi https://one.example/a-rather-long-english-address #weather", "und"],
  ["The lamp at the end of the pier burns again, and everybody came to look at it.", "en"],
  ["Die Lampe am Ende des Stegs brennt wieder, und alle sind gekommen, um sie anzusehen.", "de"],
  ["A lâmpada no fim do cais voltou a acender, e não faltou ninguém para ver.", "pt"],
  ["灯りがともった", "ja"],
  ["灯又亮了", "zh"],
  ["Лампа", "ru"],
  ["שלום", "fa"],
])("%s is %s", (text, language) => {
  expect(detectLanguage(text)).toBe(language);
});

const ENGLISH = "We shipped version 2.1 with dark mode and fewer bugs";
test.each([
  [ENGLISH, "en", "en"],
  [ENGLISH, "fr", "de"],
  ["Meu gato comeu a manteiga", "pt-BR", "pt"],
  ["Die Lampe am Ende des Stegs brennt wieder.", "en", "de"],
])("%s is for a reader of %s most likely %s", (text, expected, language) => {
  expect(detectLanguage(text, expected)).toBe(language);
});
