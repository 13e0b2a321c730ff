import type { NostrEvent } from "nostr-tools/core";
import { getReplaceableCoordinateFromEvent } from "../../services/events/coordinates.ts";
import {
  type EmojiInfo,
  getEmojiInfosFromEmojiTags,
  getEmojiKey,
  isSameEmojiTag,
} from "../../services/events/emojis.ts";
import { buildATag, buildEmojiTag } from "../../services/events/tagBuilders.ts";
import { tagNameEquals } from "../../services/events/tags.ts";

type Tags = string[][];

// Changes of an emoji list's tags: each gives the new ones, or nothing when the list is as wanted.

const isEmojiTag = tagNameEquals("emoji");
export const isTagOfSet = (set: NostrEvent) => {
  const coordinate = getReplaceableCoordinateFromEvent(set);
  return ([name, value]: string[]) => name === "a" && value === coordinate;
};

function removeTags(tags: Tags, isRemoved: (tag: string[]) => boolean): Tags | undefined {
  return tags.some(isRemoved) ? tags.filter((tag) => !isRemoved(tag)) : undefined;
}

export const addSet = (tags: Tags, set: NostrEvent): Tags | undefined =>
  tags.some(isTagOfSet(set)) ? undefined : [...tags, buildATag(set)];

export const removeSet = (tags: Tags, set: NostrEvent): Tags | undefined => removeTags(tags, isTagOfSet(set));

export const addEmoji = (tags: Tags, emoji: EmojiInfo): Tags | undefined =>
  tags.some((tag) => isSameEmojiTag(tag, emoji)) ? undefined : [...tags, buildEmojiTag(emoji)];

export const removeEmoji = (tags: Tags, emoji: EmojiInfo): Tags | undefined =>
  removeTags(tags, (tag) => isSameEmojiTag(tag, emoji));

export function renameEmoji(tags: Tags, emoji: EmojiInfo, shortcode: string): Tags | undefined {
  if (shortcode === emoji.shortcode || !tags.some((tag) => isSameEmojiTag(tag, emoji))) return undefined;
  return tags.map((tag) => (isSameEmojiTag(tag, emoji) ? buildEmojiTag({ shortcode, url: emoji.url }) : tag));
}

/**
 * Puts other emoji in place of those of the tags. Whoever edits began with `startedFrom`: what others have added since
 * then isn't theirs to remove.
 */
export function replaceEmojis(tags: Tags, emojis: EmojiInfo[], startedFrom?: EmojiInfo[]): Tags {
  const known = new Set([...emojis, ...(startedFrom ?? [])].map(getEmojiKey));
  const added = startedFrom
    ? getEmojiInfosFromEmojiTags(tags).filter((emoji) => !known.has(getEmojiKey(emoji)))
    : [];
  // Other clients write more into a tag than its emoji.
  const toTag = (emoji: EmojiInfo) => tags.find((tag) => isSameEmojiTag(tag, emoji)) ?? buildEmojiTag(emoji);
  return [...tags.filter((tag) => !isEmojiTag(tag)), ...[...emojis, ...added].map(toTag)];
}
