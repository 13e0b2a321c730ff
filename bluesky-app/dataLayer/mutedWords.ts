import { getCurrentTimestamp, readAsTurkish, toComparable } from "../core/utils.ts";
import type { Facet, MutedWord, PreferenceRecord, ProfileViewBasic } from "../core/wire.ts";
import { generateTid } from "../network/atproto.ts";
import { findOrAddPreference, findPreference, MUTED_WORDS_PREF_TYPE } from "./preferences/records.ts";

/** Languages that put no spaces between words: a muted word counts anywhere in their texts. */
export const LANGUAGE_EXCEPTIONS = ["ja", "zh", "ko", "th", "vi"];
export const WORD_BOUNDARY_REGEX = /\s+/u;
export const INTERNAL_PUNCTUATION_REGEX = /\p{P}+/u;
/** For replacing only: a global expression remembers where its last test ended. */
const ALL_PUNCTUATION_REGEX = /\p{P}+/gu;

export type MutedWordFields = Omit<MutedWord, "id">;
/** A word that is added again with the same `id` takes the place of the earlier try. */
export type NewMutedWord = MutedWordFields & Partial<Pick<MutedWord, "id">>;

/** What a post says, in the members that muted words look at. */
export interface MutableContent {
  text?: string;
  facets?: readonly Facet[];
  /** Tags beside the text, such as those for which it had no more room. */
  tags?: readonly string[];
  /** The embed of the record, not of its view. */
  embed?: unknown;
  languages?: readonly string[];
  author?: Pick<ProfileViewBasic, "viewer">;
}

const LETTER_OR_DIGIT = /[\p{L}\p{N}]/u;
/**
 * Scripts whose words stand without spaces between them, or with their endings attached. Posts often name another
 * language than the one they are written in: clients take the device's.
 */
const UNSPACED_LETTER =
  /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Hangul}\p{sc=Thai}\p{sc=Lao}\p{sc=Khmer}\p{sc=Myanmar}]/u;

function isPunctuation(character: string): boolean {
  return INTERNAL_PUNCTUATION_REGEX.test(character);
}

function lastCharacterOf(text: string, end: number): string {
  const pair = end > 1 ? text.codePointAt(end - 2) : undefined;
  return pair !== undefined && pair > 0xffff ? text.slice(end - 2, end) : text.slice(end - 1, end);
}

/** Walks in from both ends: an expression for "punctuation up to the end" is slow on long runs of it. */
function trimPunctuation(word: string): string {
  let start = 0;
  let end = word.length;
  while (start < end) {
    const first = String.fromCodePoint(word.codePointAt(start) ?? 0);
    if (!isPunctuation(first)) break;
    start += first.length;
  }
  while (end > start) {
    const last = lastCharacterOf(word, end);
    if (!isPunctuation(last)) break;
    end -= last.length;
  }
  return word.slice(start, end);
}

interface PreparedWord {
  text: string;
  /** Counts wherever the text contains it, also inside a word. */
  matchesAnywhere: boolean;
}
/** By the word as the user wrote it. The few words of an account are asked for with every post. */
const preparedWords = new Map<string, PreparedWord>();

function prepare(mutedWord: string): PreparedWord {
  let prepared = preparedWords.get(mutedWord);
  if (!prepared) {
    // Japanese keyboards write another hashtag sign, and words from other clients still have it.
    const text = toComparable(mutedWord.replace(/^＃/, ""));
    // The words of a text are compared without "/" and without punctuation at their ends; emoji stand close to them.
    const isNoWord =
      text.includes(" ") ||
      text.includes("/") ||
      trimPunctuation(text) !== text ||
      !LETTER_OR_DIGIT.test(text);
    const matchesAnywhere = text.length === 1 || isNoWord || UNSPACED_LETTER.test(text);
    prepared = { text, matchesAnywhere };
    preparedWords.set(mutedWord, prepared);
  }
  return prepared;
}

/** A text that is asked for many muted words: what they share is worked out once, on first need. */
class SearchableText {
  readonly #original: string;
  readonly #languages: readonly string[];
  readonly #text: string;
  readonly #matchesAnywhere: boolean;
  #asTurkish: SearchableText | undefined;
  #withoutPunctuation: string | undefined;
  #words: Set<string> | undefined;

  constructor(text: string, languages: readonly string[]) {
    this.#original = text;
    this.#languages = languages;
    this.#text = toComparable(text);
    this.#matchesAnywhere = LANGUAGE_EXCEPTIONS.includes(languages[0] ?? "");
  }

  matches(mutedWord: string): boolean {
    if (this.#contains(prepare(mutedWord))) return true;
    if (!this.#original.includes("ı") && !mutedWord.includes("ı")) return false;
    this.#asTurkish ??= new SearchableText(readAsTurkish(this.#original), this.#languages);
    return this.#asTurkish.#contains(prepare(readAsTurkish(mutedWord)));
  }

  #contains({ text: wanted, matchesAnywhere }: PreparedWord): boolean {
    if (!wanted) return false;
    if (matchesAnywhere || this.#matchesAnywhere) return this.#text.includes(wanted);
    // Most texts end here, without being split.
    if (!this.#text.includes(wanted)) {
      this.#withoutPunctuation ??= this.#text.replace(ALL_PUNCTUATION_REGEX, "");
      if (!this.#withoutPunctuation.includes(wanted)) return false;
    }
    this.#words ??= this.#splitIntoWords();
    return this.#words.has(wanted);
  }

  #splitIntoWords(): Set<string> {
    const words = new Set<string>();
    for (const raw of this.#text.split(WORD_BOUNDARY_REGEX)) {
      if (!raw || raw.includes("/")) continue;
      const word = trimPunctuation(raw);
      words.add(word);
      if (!INTERNAL_PUNCTUATION_REGEX.test(word)) continue;
      const parts = word.split(INTERNAL_PUNCTUATION_REGEX);
      for (const part of parts) words.add(part);
      words.add(parts.join(""));
    }
    return words;
  }
}

export function textMatchesMutedWord(
  text: string,
  mutedWord: string,
  languages: readonly string[] = [],
): boolean {
  return new SearchableText(text, languages).matches(mutedWord);
}

interface EmbedTexts {
  $type?: string;
  images?: { alt?: string }[];
  /** Those of a post with more pictures. */
  items?: { alt?: string }[];
  external?: { title?: string; description?: string };
  media?: unknown;
}

/** The texts of a record's embed that count as the post's own content. */
export function getContentTextFromEmbed(embed: unknown): string[] {
  if (typeof embed !== "object" || embed === null) return [];
  const { $type, images, items, external, media } = embed as EmbedTexts;
  const texts: unknown[] = [];
  if ($type === "app.bsky.embed.images") for (const image of images ?? []) texts.push(image.alt);
  if ($type === "app.bsky.embed.gallery") for (const item of items ?? []) texts.push(item.alt);
  if ($type === "app.bsky.embed.external") texts.push(external?.title, external?.description);
  if ($type === "app.bsky.embed.recordWithMedia") return getContentTextFromEmbed(media);
  return texts.filter((text) => typeof text === "string" && text !== "") as string[];
}

function tagsOf(facets: readonly Facet[]): string[] {
  const tags: string[] = [];
  for (const facet of facets) {
    const feature = facet.features?.[0];
    if (feature?.$type === "app.bsky.richtext.facet#tag") tags.push(feature.tag);
  }
  return tags;
}

export function contentHasMutedWord(mutedWords: readonly MutedWord[], content: MutableContent): boolean {
  if (mutedWords.length === 0) return false;
  let now: string | undefined;
  const languages = content.languages ?? [];
  const searchable = (text: string) => new SearchableText(text, languages);
  let texts: SearchableText[] | undefined;
  let tags: SearchableText[] | undefined;
  for (const word of mutedWords) {
    if (word.expiresAt) {
      now ??= getCurrentTimestamp();
      if (word.expiresAt <= now) continue;
    }
    if (word.actorTarget === "exclude-following" && content.author?.viewer?.following) continue;
    if (word.targets.includes("content")) {
      texts ??= [content.text ?? "", ...getContentTextFromEmbed(content.embed)]
        .filter(Boolean)
        .map(searchable);
      if (texts.some((text) => text.matches(word.value))) return true;
    }
    if (word.targets.includes("tag")) {
      tags ??= [...tagsOf(content.facets ?? []), ...(content.tags ?? [])].map(searchable);
      if (tags.some((tag) => tag.matches(word.value))) return true;
    }
  }
  return false;
}

/** Words muted long ago or by other clients can lack an id; their value names them instead. */
function isNamed(word: MutedWord, idOrValue: string): boolean {
  return (word.id || word.value) === idOrValue;
}

/** A member without a value is left out: the server refuses null, and "for ever" is the absence of an end. */
function withoutEmptyMembers(word: MutedWord): MutedWord {
  const { expiresAt, ...rest } = word;
  return expiresAt ? { ...rest, expiresAt } : rest;
}

export function addMutedWord(records: PreferenceRecord[], fields: NewMutedWord): void {
  const { items } = findOrAddPreference(records, { $type: MUTED_WORDS_PREF_TYPE, items: [] });
  const { id = generateTid(), value, targets, actorTarget, expiresAt } = fields;
  const word = withoutEmptyMembers({ id, value, targets, actorTarget, expiresAt });
  const earlierTry = items.findIndex((item) => item.id === id);
  if (earlierTry >= 0) items[earlierTry] = word;
  else items.push(word);
}

export function removeMutedWord(records: PreferenceRecord[], idOrValue: string): void {
  const preference = findPreference(records, MUTED_WORDS_PREF_TYPE);
  if (preference) preference.items = preference.items.filter((word) => !isNamed(word, idOrValue));
}

export function updateMutedWord(
  records: PreferenceRecord[],
  idOrValue: string,
  fields: Partial<MutedWordFields>,
): void {
  const preference = findPreference(records, MUTED_WORDS_PREF_TYPE);
  if (!preference) return;
  preference.items = preference.items.map((word) =>
    isNamed(word, idOrValue) ? withoutEmptyMembers({ ...word, ...fields }) : word,
  );
}
