/*
 * Turns the tags of several kinds of event into plain objects for display. Single values come from
 * the last tag of a name, topics from the `t` tags, and titles and names fall back to `d` and then
 * to fixed words, so that a missing tag never fails. Other optional fields stay undefined when
 * their tag is absent.
 */
import type { NostrEvent } from "nostr-tools/core";
import { getFirstTagValue, getTagValues } from "./tags.ts";
import { isValidPubkey } from "./userIds.ts";

type Tagged = Pick<NostrEvent, "tags">;

/** Of a tag that occurs more than once the last one holds. */
function getLastTagValue({ tags }: Tagged, name: string): string | undefined {
  return tags.findLast((tag) => tag[0] === name)?.[1];
}

/** The event's topics, each once, in small letters. */
function getTopics(event: Tagged, limit = Number.POSITIVE_INFINITY): string[] {
  // Lowering comes before the Set, so "News" and "news" count as one topic, and the limit then
  // cuts only distinct ones.
  const topics = getTagValues(event, "t").map((topic) => topic.toLowerCase());
  return [...new Set(topics)].slice(0, limit);
}

const MAX_TOPICS = 6;

export interface LongFormArticleMetadata {
  title: string;
  summary?: string;
  image?: string;
  tags: string[];
}

/**
 * With `||` an empty title counts as missing too: a `title` of "" and a `d` of "intro" give
 * "intro".
 */
export function parseLongFormArticle(event: Tagged): LongFormArticleMetadata {
  return {
    title: getLastTagValue(event, "title") || getFirstTagValue(event, "d") || "no title",
    summary: getLastTagValue(event, "summary"),
    image: getLastTagValue(event, "image"),
    tags: getTopics(event, MAX_TOPICS),
  };
}

export function parseLiveEvent(event: Tagged): LongFormArticleMetadata & { status?: string } {
  return { ...parseLongFormArticle(event), status: getLastTagValue(event, "status") };
}

export interface CommunityDefinition {
  name: string;
  description?: string;
  image?: string;
}

export function parseCommunityDefinition(event: Tagged): CommunityDefinition {
  return {
    name: getLastTagValue(event, "name") || getFirstTagValue(event, "d") || "no name",
    description: getLastTagValue(event, "description"),
    image: getLastTagValue(event, "image"),
  };
}

export interface GroupMetadata {
  d?: string;
  name: string;
  about?: string;
  picture?: string;
  tags: string[];
}

export function parseGroupMetadata(event: Tagged): GroupMetadata {
  const d = getLastTagValue(event, "d");
  return {
    d,
    name: getLastTagValue(event, "name") || (d ?? "no name"),
    about: getLastTagValue(event, "about"),
    picture: getLastTagValue(event, "picture"),
    tags: getTopics(event),
  };
}

export interface FollowPack {
  title: string;
  description?: string;
  image?: string;
  pubkeys: string[];
}

/**
 * Values of `p` tags that are no valid public key are dropped, so the list may be shorter than the
 * tags, or empty.
 */
export function parseFollowPack(event: Tagged): FollowPack {
  return {
    title: getLastTagValue(event, "title") || getFirstTagValue(event, "d") || "Untitled Follow Pack",
    description: getLastTagValue(event, "description"),
    image: getLastTagValue(event, "image"),
    pubkeys: getTagValues(event, "p").filter(isValidPubkey),
  };
}

/** The topics begin with "#", as they stand in a text. */
export function parseVideoEventMetadata(event: Tagged): { title?: string; tags: string[] } {
  // Topics are read without a limit here because the prefix can make two of them equal: "cats" and
  // "#cats" both become "#cats". Only after the second Set are they cut to six.
  const hashtags = getTopics(event).map((topic) => (topic.startsWith("#") ? topic : `#${topic}`));
  return { title: getLastTagValue(event, "title"), tags: [...new Set(hashtags)].slice(0, MAX_TOPICS) };
}
