/*
 * Checks muted words at three levels: a bare text against one word, a whole post against the words
 * in the preferences, and the editing of the stored list. The first two are tables in which each
 * row differs from a plain case in one respect. The second suite stops the clock, because a word's
 * end is compared with the current time to the millisecond.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { growsQuadratically } from "../../tools/growth.ts";
import type { MutedWord, PreferenceRecord } from "../core/wire.ts";
import { type MutableContent, textMatchesMutedWord } from "./mutedWords.ts";
import { Preferences } from "./preferences.ts";

// A text is split at spaces, and a word with punctuation inside counts whole, in parts and joined:
// "don't" gives "don't", "don", "t" and "dont". Pieces with a slash are left out, so "cat" misses
// "cat/dog", whereas a muted "he/him" is looked for anywhere in the text.
describe("a text and a muted word", () => {
  // The columns are text, muted word, languages and result. Only the first language counts, and
  // only as a whole code: "cat" is found inside "concatenate" for ja before en, but not for en
  // before ja or for ja-JP. A muted word of one character, or in a script such as Han, Hangul or
  // Thai, matches anywhere whatever the languages say.
  it.each([
    ["Cat!", "cat", [], true],
    ["cats concatenate", "cat", [], false],
    ["see cat/dog", "cat", [], false],
    ["I don't", "dont", [], true],
    ["I don't", "don", [], true],
    ["I don't", "don't", [], true],
    ["xylophone", "x", [], true],
    ["I love New York!", "new york", [], true],
    ["猫が好きです", "好き", ["ja"], true],
    ["昨日の野球は最高", "野球", ["en"], true],
    ["축구를 봤어요", "축구", [], true],
    ["ผมชอบแมวมาก", "แมว", ["en", "th"], true],
    ["concatenate", "cat", ["ja", "en"], true],
    ["concatenate", "cat", ["en", "ja"], false],
    ["concatenate", "cat", ["ja-JP"], false],
    ["made in the U.S. today", "U.S.", [], true],
    ["so sad :(", ":(", [], true],
    ["she/her or he/him", "he/him", [], true],
    ["(\u{10100}cat\u{10100})", "cat", [], true],
    ["first cat, second dog", "dog", [], true],
    ["...", "", [], false],
    ["No, O\u2019Brien!", "O'Brien", [], true],
    [
      "\u0645\u06CC\u200C\u062E\u0648\u0627\u0647\u0645",
      "\u0645\u06CC\u062E\u0648\u0627\u0647\u0645",
      [],
      true,
    ],
    ["look\u{1F577}\uFE0F\u{1F577}\uFE0F", "\u{1F577}\uFE0F", [], true],
    ["in İzmir", "izmir", [], true],
    ["Isparta ve ILICA", "ılıca", [], true],
    ["sık sık", "sik", [], false],
    ["une cafe\u0301tière", "café", [], false],
    ["au cafe\u0301", "café", [], true],
    ["cat／dog", "dog", [], true],
    ["ネタバレです", "＃ネタバレ", ["ja"], true],
    ["us\u{1F468}\u200D\u{1F469}\u200D\u{1F467}", "\u{1F468}\u{1F469}\u{1F467}", [], true],
  ])("%j and %j in %j: %j", (text, word, languages, hits) => {
    // Where the text or the word has a dotless ı, a failed match is tried once more with both read
    // as Turkish.
    expect(textMatchesMutedWord(text, word, languages)).toBe(hits);
  });

  it("takes a hostile run of punctuation in its stride", () => {
    // With size 1000 this is one piece of 2008 characters without a space. It contains "cat", so
    // the quick way out isn't taken and it has to be trimmed and split. That leaves "cats" and
    // "catscats" among its words but no "cat". The inner run is the costly one for an expression
    // that looks for punctuation at the end.
    const write = (size: number) => `${"!".repeat(size)}cats${"!".repeat(size)}cats`;
    expect(textMatchesMutedWord(write(1000), "cat")).toBe(false);
    expect(growsQuadratically((size) => textMatchesMutedWord(write(size), "cat"))).toBe(false);
  });
});

describe("a post and the account's muted words", () => {
  beforeEach(() => {
    // A word that ends at exactly this moment has run out, and one that ends a millisecond later
    // still counts.
    vi.useFakeTimers({ now: Date.parse("2026-03-01T12:00:00.000Z") });
  });
  afterEach(() => {
    vi.useRealTimers();
  });

  const cat: MutedWord = { id: "1", value: "cat", targets: ["content", "tag"], actorTarget: "all" };
  // The text itself has no "cat", so a hit can come only from the tag.
  const tagged: MutableContent = {
    text: "no animals here",
    facets: [
      {
        index: { byteStart: 0, byteEnd: 4 },
        features: [{ $type: "app.bsky.richtext.facet#tag", tag: "Cat" }],
      },
    ],
  };
  const followed: MutableContent = {
    text: "cat",
    author: { viewer: { following: "at://did:plc:me/app.bsky.graph.follow/1" } },
  };
  // The empty description comes first, so a hit shows that the search goes on to the second image.
  const images = { $type: "app.bsky.embed.images", images: [{ alt: "" }, { alt: "a cat" }] };
  const gallery = { $type: "app.bsky.embed.gallery", items: images.images };
  const card = { $type: "app.bsky.embed.external", external: { title: "News", description: "A cat." } };

  it.each<[string, Partial<MutedWord>, MutableContent, boolean]>([
    ["plain text", {}, { text: "a cat" }, true],
    ["a tag", {}, tagged, true],
    ["text, muted as a tag only", { targets: ["tag"] }, { text: "a cat" }, false],
    ["a tag, muted as a tag only", { targets: ["tag"] }, tagged, true],
    ["a tag beside the text", {}, { text: "miaow", tags: ["pets", "Cat"] }, true],
    ["a followed author", {}, followed, true],
    ["a followed author who is spared", { actorTarget: "exclude-following" }, followed, false],
    ["a stranger, followed ones spared", { actorTarget: "exclude-following" }, { text: "cat" }, true],
    ["an image's description", {}, { embed: images }, true],
    ["one of many images", {}, { embed: gallery }, true],
    ["a link card", {}, { embed: card }, true],
    [
      "the media beside a quote",
      {},
      { embed: { $type: "app.bsky.embed.recordWithMedia", media: images } },
      true,
    ],
    ["a word that still counts", { expiresAt: "2026-03-01T12:00:00.001Z" }, { text: "cat" }, true],
    ["a word that has run out", { expiresAt: "2026-03-01T12:00:00.000Z" }, { text: "cat" }, false],
    ["a post without anything", {}, {}, false],
  ])("%s", (_name, change, content, hits) => {
    const items = [{ ...cat, ...change }];
    const preferences = new Preferences([{ $type: "app.bsky.actor.defs#mutedWordsPref", items }], []);
    // Words that have run out stay in the list; they are passed over only when a post is checked.
    expect(preferences.getMutedWords()).toEqual(items);
    expect(preferences.hasMutedWord(content)).toBe(hits);
  });

  it("adds, renews and removes words, those without an id by their value", () => {
    // Without an id, such a word can be named only by its value.
    const old = (value: string): MutedWord => ({ value, targets: ["content"] });
    const stored: PreferenceRecord[] = [
      { $type: "app.bsky.actor.defs#mutedWordsPref", items: [old("one"), old("two")] },
    ];
    const added = new Preferences(stored, []).addMutedWord({
      value: "three",
      targets: ["tag"],
      actorTarget: "all",
      expiresAt: "2026-04-01T00:00:00.000Z",
    });
    const id = added.getMutedWords()[2]?.id ?? "";
    // The length of a TID, which is made when the caller gives no id.
    expect(id).toHaveLength(13);
    // An undefined end overrides the stored one and makes the word last for ever.
    const changed = added.removeMutedWord("one").updateMutedWord(id, { expiresAt: undefined });
    // The strict comparison would notice a member left behind as undefined, which toEqual lets
    // pass.
    expect(changed.getMutedWords()).toStrictEqual([
      old("two"),
      { id, value: "three", targets: ["tag"], actorTarget: "all" },
    ]);
    // Both changes were made to copies, so the earlier preferences still hold three words.
    expect(added.getMutedWords()).toHaveLength(3);
  });
});
