import { getLanguage } from "../../i18n/catalogues.ts";
import { isUiLanguage } from "../../i18n/uiLanguages.ts";
import { isObject, listOf, readTexts } from "../settings/formats.ts";
import { mapInTurns } from "../util/givePageItsTurn.ts";
import { readText } from "../util/readText.ts";
import { toComparable } from "../util/typedText.ts";
import { withTimeLimit } from "../util/withTimeLimit.ts";
import { findNewestDrawn } from "./drawnEmojis.ts";
import { emojiDataUrls } from "./emojiDataUrls.ts";

export interface CatalogEmoji {
  /** The code points of the character, in hex digits. */
  hexcode: string;
  char: string;
  label: string;
  tags: string[];
  /** From the lightest to the darkest. */
  skins?: string[];
}

export interface EmojiCategory {
  id: string;
  /** A message key. */
  labelKey: string;
  emojis: CatalogEmoji[];
}

export interface EmojiCatalog {
  categories: EmojiCategory[];
  flat: CatalogEmoji[];
  /** The words by which each of `flat` is found: its name first. */
  searchIndex: { label: string[]; tags: string[] }[];
}

/** By the group's number in the data. The parts that others are made of (2) are no emoji. */
const CATEGORIES = [
  { group: 0, id: "smileys", labelKey: "Smileys & Emotion" },
  { group: 1, id: "people", labelKey: "People & Body" },
  { group: 3, id: "nature", labelKey: "Animals & Nature" },
  { group: 4, id: "food", labelKey: "Food & Drink" },
  { group: 5, id: "travel", labelKey: "Travel & Places" },
  { group: 6, id: "activities", labelKey: "Activities" },
  { group: 7, id: "objects", labelKey: "Objects" },
  { group: 8, id: "symbols", labelKey: "Symbols" },
  { group: 9, id: "flags", labelKey: "Flags" },
];
const SKIN_TONE_COUNT = 5;

/** Keyboards leave the mark out where the character is a picture by itself; others must find the same emoji. */
const normalizeChar = (char: string) => char.replace(/^(\p{Emoji_Presentation})\uFE0F$/u, "$1");
/** Who looks for something quickly leaves accents out. */
const splitWords = (text: string) =>
  toComparable(text)
    .normalize("NFD")
    .replace(/(?<=\p{Script=Latin})\p{M}+/gu, "")
    .split(/[^\p{L}\p{M}\p{N}]+/u)
    .filter(Boolean);
/** The words of these stand without spaces between them. */
const UNSPACED = /^[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}]/u;

interface CatalogEntry extends CatalogEmoji {
  group: number;
  order: number;
  version: number;
}

/** One variant for each tone. Pictures of two people also come in mixed tones, some of them first. */
function readSkins(value: unknown): string[] {
  const skins = (listOf((skin) => (isObject(skin) ? skin : undefined))(value) ?? []).toSorted(
    (a, b) => Number(Array.isArray(a.tone)) - Number(Array.isArray(b.tone)),
  );
  return skins.flatMap((skin) => readText(skin, "emoji") ?? []).slice(0, SKIN_TONE_COUNT);
}

function readEntry(value: unknown): CatalogEntry | undefined {
  const [char, label] = [readText(value, "emoji"), readText(value, "annotation")];
  if (!isObject(value) || !char || !label || typeof value.group !== "number") return undefined;
  const skins = readSkins(value.skins);
  return {
    hexcode: Array.from(char, (letter) => letter.codePointAt(0)?.toString(16).toUpperCase()).join("-"),
    char: normalizeChar(char),
    label,
    tags: readTexts(value.tags) ?? [],
    ...(skins.length > 0 && { skins }),
    group: value.group,
    order: typeof value.order === "number" ? value.order : Number.POSITIVE_INFINITY,
    version: typeof value.version === "number" ? value.version : 0,
  };
}

/** What is newer than `newestVersion` is left out: older devices draw boxes, or two pictures in the place of one. */
export async function createEmojiCatalog(
  data: unknown,
  newestVersion = Number.POSITIVE_INFINITY,
): Promise<EmojiCatalog> {
  const entries = (await mapInTurns(Array.isArray(data) ? data : [], readEntry))
    .filter((entry) => entry !== undefined)
    .filter(({ version }) => version <= newestVersion)
    .toSorted((a, b) => (a.order < b.order ? -1 : 1));
  const categories = CATEGORIES.map(({ group, id, labelKey }) => ({
    id,
    labelKey,
    emojis: entries
      .filter((entry) => entry.group === group)
      .map(({ group: _, order: __, version: ___, ...emoji }) => emoji),
  })).filter(({ emojis }) => emojis.length > 0);
  const flat = categories.flatMap(({ emojis }) => emojis);
  const searchIndex = await mapInTurns(flat, ({ label, tags }) => ({
    label: splitWords(label),
    tags: tags.flatMap(splitWords),
  }));
  return { categories, flat, searchIndex };
}

async function fetchCatalog(url: string): Promise<EmojiCatalog> {
  const response = await fetch(url);
  if (!response.ok) throw new Error(`The emoji could not be loaded (${response.status})`);
  return createEmojiCatalog(await response.json(), findNewestDrawn());
}

const catalogs = new Map<string, Promise<EmojiCatalog>>();
let loaded: EmojiCatalog | undefined;

/** Loads each once; after a failure the next call tries again. */
function loadCatalog(url: string): Promise<EmojiCatalog> {
  const loading = catalogs.get(url) ?? fetchCatalog(url);
  catalogs.set(url, loading);
  loading.catch(() => catalogs.delete(url));
  return loading;
}

/** The catalogue when it is there already. */
export const peekEmojiCatalog = () => loaded;

/** The emoji that are characters. */
export async function loadEmojiCatalog(): Promise<EmojiCatalog> {
  loaded = await loadCatalog(emojiDataUrls.en);
  return loaded;
}

/** Every word must begin a word of the emoji. Names come before what is only said of it. */
export function searchCatalog(
  { flat, searchIndex }: EmojiCatalog,
  query: string,
  limit: number,
): CatalogEmoji[] {
  const words = splitWords(query);
  if (words.length === 0) return flat.filter(({ char }) => char === query.trim());
  const begins = (names: string[]) => (word: string) =>
    names.some((name) => (UNSPACED.test(word) ? name.includes(word) : name.startsWith(word)));
  const ranked = searchIndex.flatMap(({ label, tags }, index) => {
    const emoji = flat[index];
    if (!emoji || !words.every(begins([...label, ...tags]))) return [];
    const rank = words.join(" ") === label.join(" ") ? 0 : words.every(begins(label)) ? 1 : 2;
    return [{ emoji, rank }];
  });
  return ranked
    .toSorted((a, b) => a.rank - b.rank)
    .slice(0, limit)
    .map(({ emoji }) => emoji);
}

/** English names serve meanwhile, and where nobody has written down the others. */
const OWN_NAMES_TIME_LIMIT_MS = 3000;

async function loadOwnCatalog(): Promise<EmojiCatalog | undefined> {
  const language = getLanguage();
  const url = isUiLanguage(language) && language !== "en" && emojiDataUrls[language];
  if (!url) return undefined;
  return withTimeLimit(loadCatalog(url), OWN_NAMES_TIME_LIMIT_MS).catch(() => undefined);
}

/** By their names in the language of the interface, and in English. */
export async function searchNativeEmojis(query: string, limit: number): Promise<CatalogEmoji[]> {
  const catalog = await loadEmojiCatalog();
  const own = await loadOwnCatalog();
  const found = own ? searchCatalog(own, query, limit) : [];
  const known = new Set(found.map(({ hexcode }) => hexcode));
  const others = searchCatalog(catalog, query, limit).filter(({ hexcode }) => !known.has(hexcode));
  return [...found, ...others].slice(0, limit);
}
