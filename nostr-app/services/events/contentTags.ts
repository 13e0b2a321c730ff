import type { NostrEvent } from "nostr-tools/core";
import { decode } from "nostr-tools/nip19";
import { EMBEDDED_EVENT_REGEX, EMOJI_SHORT_CODE_REGEX, HASHTAG_REGEX } from "../constants/patterns.ts";
import { makeCoordinate } from "./coordinates.ts";
import { type EmojiInfo, nameEmoji } from "./emojis.ts";
import { eventServices } from "./eventServices.ts";
import {
  buildClientTag,
  buildContentWarningTag,
  buildEmojiTag,
  buildProtectedTag,
  buildQTag,
  buildTTag,
  getEventHint,
} from "./tagBuilders.ts";

type Tags = NostrEvent["tags"];

/** In small letters, without "#", in their order. */
export function extractHashtagsFromContent(text: string): string[] {
  return Array.from(text.matchAll(HASHTAG_REGEX), ([hashtag]) => hashtag.slice(1).toLowerCase().normalize());
}

/**
 * In which forms to ask for a hashtag that somebody has typed. Notes have theirs in small, composed letters; who writes an
 * address by hand may not, nor does every keyboard.
 */
export function listHashtagSpellings(hashtag: string): string[] {
  const letters = hashtag.toLowerCase();
  const composed = letters.normalize();
  return [
    ...new Set([
      hashtag,
      letters,
      composed,
      // "İstanbul" keeps a dot of its own in small letters, which "istanbul" doesn't have.
      composed.replaceAll("i\u0307", "i"),
      composed.replace(/^i(?!\u0307)/, "i\u0307"),
      // Arabic and Persian keyboards write the same letters by different characters.
      composed.replaceAll("\u064A", "\u06CC").replaceAll("\u0643", "\u06A9"),
      composed.replaceAll("\u06CC", "\u064A").replaceAll("\u06A9", "\u0643"),
    ]),
  ];
}

/** Each once, however often the text names it. */
export function extractImageUrls(text: string): string[] {
  return [...new Set(text.match(/https?:\/\/[^\s"']+\.(?:jpe?g|png|gif|webp|heic)/gi))];
}

export function getImetaTagsByImageUrls(urls: string[]): Tags {
  return urls.flatMap((url) => {
    const tag = eventServices.getImetaTagByUrl(url);
    return tag ? [tag] : [];
  });
}

/** In the editor a custom emoji stands as its id; others read its shortcode, and find the picture in a tag. */
export function extractEmojiTags(text: string): { emojiTags: Tags; content: string } {
  const named = new Map<string, EmojiInfo>();
  const content = text.replace(EMOJI_SHORT_CODE_REGEX, (code) => {
    const emoji = eventServices.getEmojiById(code.slice(1, -1));
    return emoji ? `:${nameEmoji(named, emoji)}:` : code;
  });
  return { emojiTags: Array.from(named.values(), buildEmojiTag), content };
}

/** Names what a text quotes, each thing once. */
export function buildQuoteTags(content: string): Tags {
  const tags = new Map<string, string[]>();
  for (const [, code = ""] of content.matchAll(EMBEDDED_EVENT_REGEX)) {
    const tag = buildQuoteTag(code);
    const target = tag?.[1];
    if (tag && target && !tags.has(target)) tags.set(target, tag);
  }
  return [...tags.values()];
}

function buildQuoteTag(code: string): string[] | undefined {
  try {
    const { type, data } = decode(code);
    if (type === "note") return buildQTag(data, getEventHint(data));
    if (type === "nevent") return buildQTag(data.id, data.relays?.[0] || getEventHint(data.id), data.author);
    if (type === "naddr") {
      return buildQTag(makeCoordinate(data.kind, data.pubkey, data.identifier), data.relays?.[0]);
    }
  } catch (error) {
    console.error("A quoted event has an unreadable code:", code, error);
  }
  return undefined;
}

/** What a text says by itself: emoji, hashtags, pictures and quotes, as tags that others can look for. */
export function readContent(text: string) {
  const { emojiTags, content } = extractEmojiTags(text);
  return {
    /** The text as it is sent. */
    content,
    emojiTags,
    hashtagTags: extractHashtagsFromContent(content).map(buildTTag),
    imetaTags: getImetaTagsByImageUrls(extractImageUrls(content)),
    quoteTags: buildQuoteTags(content),
  };
}

export interface NoteOptions {
  addClientTag?: boolean;
  isNsfw?: boolean;
  protectedEvent?: boolean;
}

export function buildOptionTags({ addClientTag, isNsfw, protectedEvent }: NoteOptions): Tags {
  return [
    ...(addClientTag ? [buildClientTag()] : []),
    ...(isNsfw ? [buildContentWarningTag()] : []),
    ...(protectedEvent ? [buildProtectedTag()] : []),
  ];
}
