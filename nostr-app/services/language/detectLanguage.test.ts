/*
 * Checks `detectLanguage` with short samples of known language, with the client's own texts in
 * each language of its interface, and with one text longer than it reads. The second argument is
 * the language of the reader, which may decide only where a short text leaves several guesses
 * close together.
 */
import { expect, test } from "vitest";
import { ENGLISH as ENGLISH_TEXTS } from "../../i18n/en/texts.ts";
import { catalogueLoaders } from "../../i18n/uiLanguages.ts";
import { detectLanguage } from "./detectLanguage.ts";

// Addresses, tags and emoji are taken out first, so a text of nothing else gives null, while the
// "Hi" that remains elsewhere is too little and gives "und". Київ has one Ukrainian letter, but
// the two ы around it outweigh that, so the sentence stays Russian. Hangul is looked for before
// Chinese characters, which makes the mixed line Korean.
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
  ["Ліхтар на причалі знову світить", "uk"],
  ["Мы были в городе Київ", "ru"],
  ["گھاٹ کا چراغ پھر سے جل رہا ہے", "ur"],
  ["שלום", "und"],
  ["등불이 다시 켜졌다 (再點燈)", "ko"],
  ["چراغ اسکله دوباره روشن شد", "fa"],
  ["عاد مصباح الرصيف إلى العمل", "ar"],
])("%s is %s", (text, language) => {
  expect(detectLanguage(text)).toBe(language);
});

const ENGLISH = "We shipped version 2.1 with dark mode and fewer bugs";
// Ten words are few enough for the reader to matter: the same sentence is English for one who
// reads English, and a wrong "de" for one who reads French. The last row shows the limit, as
// clearly German text stays German for an English reader.
test.each([
  [ENGLISH, "en", "en"],
  [ENGLISH, "fr", "de"],
  ["Meu gato comeu a manteiga", "pt-BR", "pt"],
  ["Die Lampe am Ende des Stegs brennt wieder.", "en", "de"],
])("%s is for a reader of %s most likely %s", (text, expected, language) => {
  expect(detectLanguage(text, expected)).toBe(language);
});

test("a name in another script decides nothing in a long text", () => {
  const article =
    "The lamp at the end of the pier burns again, and everybody came to look at it, also old Мария and her friend 山田, who had lit it for the first time.";
  // In a long text a script needs 5% of all characters, here about 7 of 147. The five Cyrillic
  // letters and the two Chinese characters stay below that, whoever reads.
  expect(["ru", "ja", "en"].map((reader) => detectLanguage(article, reader))).toEqual(["en", "en", "en"]);
});

/** Long texts in all languages of the interface: what the client itself has to say. */
async function loadTexts(): Promise<Map<string, string[]>> {
  const loaders = Object.entries({ en: async () => ENGLISH_TEXTS, ...catalogueLoaders });
  const texts = await Promise.all(
    loaders.map(async ([language, load]): Promise<[string, string[]]> => {
      // Sentences with a placeholder are left out, as its name is no word of the language.
      const sentences = Object.values(await load()).filter(
        (text) => text.length > 30 && !text.includes("{{"),
      );
      return [language, sentences.join(" ").split(" ")];
    }),
  );
  return new Map(texts);
}

test.each([8, 20, 50, 200])(
  "a text of %i words is in no foreign language for who reads that",
  async (length) => {
    const texts = await loadTexts();
    const readers = [...texts.keys()];
    const mistakes = [...texts].flatMap(([language, words]) => {
      const text = words.slice(0, length).join(" ");
      // Of a few words nobody can tell for sure, and who reads the language must not be asked to pay for it.
      const asked = length < 20 ? [language] : readers;
      // A guess may be shorter than the code: "pt" fits "pt-BR". "nothing" and "und" count as
      // mistakes.
      return asked
        .map((reader) => ({ language, reader, guess: detectLanguage(text, reader) ?? "nothing" }))
        .filter(({ guess }) => !language.startsWith(guess));
    });
    expect(mistakes).toEqual([]);
  },
);

test("the beginning of a book says its language", () => {
  // 57 characters 400 times are 22,800, more than the 20,000 that are read, so the Russian part is
  // never looked at.
  const start = "The keeper of the lamp went up the stairs every evening. ".repeat(400);
  expect(detectLanguage(start + "Каждый вечер смотритель поднимался по лестнице. ".repeat(4000))).toBe("en");
});
