import { francAll } from "franc-min";
import {
  EMAIL_REGEX,
  EMBEDDED_EVENT_REGEX,
  EMBEDDED_MENTION_REGEX,
  EMOJI_REGEX,
  HASHTAG_REGEX,
  URL_REGEX,
  WS_URL_REGEX,
} from "../constants/patterns.ts";

/** Characters. Strangers' notes without end would hold up each list that shows them. */
const MAX_LENGTH = 20_000;

/** What a text holds besides words, in the order in which it is taken out. */
const NO_WORDS = [
  URL_REGEX,
  WS_URL_REGEX,
  EMAIL_REGEX,
  EMBEDDED_MENTION_REGEX,
  EMBEDDED_EVENT_REGEX,
  HASHTAG_REGEX,
  EMOJI_REGEX,
];

/** The first one that is found decides: Japanese uses Chinese characters, too. */
const SCRIPTS: [RegExp, string][] = [
  [/[\u3040-\u30ff]/, "ja"],
  [/[\u1100-\u11ff\u3130-\u318f\uac00-\ud7af]/, "ko"],
  [/[\u0e00-\u0e7f]/, "th"],
  [/[\u4e00-\u9fff]/, "zh"],
  [/[\u0600-\u06ff]/, "ar"],
  [/[\u0590-\u05ff]/, "und"],
  [/[\u0400-\u04ff]/, "ru"],
  [/[\u0900-\u097f]/, "hi"],
];

/** Arabic has none of these. */
const PERSIAN_LETTERS = /[پچژگکی]/;

/** Letters of the neighbours that share a script, and the letters that they do without. */
const NEIGHBOURS: Readonly<Record<string, { language: string; theirs: RegExp; ours: RegExp }>> = {
  ru: { language: "uk", theirs: /[їєґі]/i, ours: /[ыэёъ]/i },
  fa: { language: "ur", theirs: /[ٹڈڑےںہ]/, ours: /ه/ },
};

const LANGUAGES: Readonly<Record<string, string>> = {
  ara: "ar",
  deu: "de",
  eng: "en",
  spa: "es",
  fas: "fa",
  pes: "fa",
  fra: "fr",
  hin: "hi",
  hun: "hu",
  ita: "it",
  jpn: "ja",
  pol: "pl",
  por: "pt",
  rus: "ru",
  tur: "tr",
  cmn: "zh",
  zho: "zh",
};

/** Of the best guess: short texts fit a dozen languages about as well. */
const CLOSE_GUESS = 0.85;
/** The longer a text, the closer all guesses lie together. From here on the best one is right nearly always. */
const SURE_FROM_WORDS = 20;
const isShortText = (words: string): boolean => words.split(/\s+/).length < SURE_FROM_WORDS;

/** Of all characters: a name or a quotation in another script doesn't make a long text foreign. */
const MIN_SCRIPT_SHARE = 0.05;

function isWrittenIn(characters: RegExp, words: string): boolean {
  if (!characters.test(words)) return false;
  return isShortText(words) || words.split(characters).length - 1 >= words.length * MIN_SCRIPT_SHARE;
}

function tellFromNeighbour(language: string, words: string): string {
  const neighbour = NEIGHBOURS[language];
  const count = (letters: RegExp) => words.split(letters).length;
  return neighbour && count(neighbour.theirs) > count(neighbour.ours) ? neighbour.language : language;
}

function guessLanguage(words: string, expected: string): string {
  const guesses = francAll(words);
  const isShort = isShortText(words);
  const isExpected = ([code, score]: [string, number]) =>
    isShort && score >= CLOSE_GUESS && expected.startsWith(LANGUAGES[code] ?? "?");
  const [code = ""] = guesses.find(isExpected) ?? guesses[0] ?? [];
  return LANGUAGES[code] ?? "und";
}

/**
 * The two letters of a text's language, "und" when it can't be told, null when there is nothing to read. Where a short text
 * leaves it open it is the expected one, a code that may say more than the language, such as "pt-BR". It brings the tables
 * of eighty languages with it: screens ask `useTranslationOffer`, which loads it when they are drawn.
 */
export function detectLanguage(text?: string, expected = ""): string | null {
  let words = text?.slice(0, MAX_LENGTH) ?? "";
  for (const pattern of NO_WORDS) words = words.replace(pattern, "");
  words = words.trim();
  if (!words) return null;
  const script = SCRIPTS.find(([characters]) => isWrittenIn(characters, words));
  if (script)
    return tellFromNeighbour(script[1] === "ar" && PERSIAN_LETTERS.test(words) ? "fa" : script[1], words);
  try {
    return guessLanguage(words, expected);
  } catch {
    return "und";
  }
}
