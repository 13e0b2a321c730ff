import type { NostrEvent } from "nostr-tools/core";
import { normalizeHttpUrl } from "../util/url.ts";
import { isValidPubkey } from "./userIds.ts";

export const tagNameEquals = (name: string) => (tag: string[]) => tag[0] === name;

export const getTagValue = (tag: string[]): string | undefined => tag[1];

export function getFirstTagValue({ tags }: Pick<NostrEvent, "tags">, name: string): string | undefined {
  return tags.find(tagNameEquals(name))?.[1];
}

/** The values of all tags of that name, without missing and empty ones. */
export function getTagValues({ tags }: Pick<NostrEvent, "tags">, name: string): string[] {
  return tags.flatMap(([tagName, value]) => (tagName === name && value ? [value] : []));
}

export function getDTagValue(event: Pick<NostrEvent, "tags">): string {
  return getFirstTagValue(event, "d") ?? "";
}

/** The program that an event names as its sender. */
export function getClientTagValue(event: Pick<NostrEvent, "tags">): string | undefined {
  return getFirstTagValue(event, "client");
}

/** Each person once, the one listed last first. */
export function getPubkeysFromPTags(tags: string[][]): string[] {
  const pubkeys = getTagValues({ tags }, "p").filter(isValidPubkey);
  return [...new Set(pubkeys.reverse())];
}

/**
 * Many clients don't name the author beside the event that they answer or pass on. Whoever addresses one person alone
 * names them all the same, and whoever addresses nobody goes on with something of their own.
 */
export function findLikelyAuthor({ tags, pubkey }: Pick<NostrEvent, "tags" | "pubkey">): string | undefined {
  const [addressee = pubkey, ...others] = getPubkeysFromPTags(tags);
  return others.length === 0 ? addressee : undefined;
}

export function getServersFromServerTags(tags: string[][]): string[] {
  return getTagValues({ tags }, "server")
    .map(normalizeHttpUrl)
    .filter((url) => url !== "");
}

/** The author marks it as sensitive. */
export function isNsfwEvent({ tags }: Pick<NostrEvent, "tags">): boolean {
  return tags.some(
    ([name, value]) => name === "content-warning" || (name === "t" && value?.toLowerCase() === "nsfw"),
  );
}

/** Relays take it from its author only, so it must not be sent on. */
export function isProtectedEvent({ tags }: Pick<NostrEvent, "tags">): boolean {
  return tags.some(tagNameEquals("-"));
}

export function isMentioningMutedUsers(event: Pick<NostrEvent, "tags">, mutedPubkeys: Set<string>): boolean {
  return getTagValues(event, "p").some((pubkey) => mutedPubkeys.has(pubkey));
}
