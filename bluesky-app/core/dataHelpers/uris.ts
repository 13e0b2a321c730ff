import { FOLLOWING_FEED_URI } from "../config.ts";
import { isValidDid, isValidHandle, isValidRkey } from "../utils.ts";
import type { PinnedItem } from "../wire.ts";

export interface UriParts {
  repo?: string;
  collection?: string;
  rkey?: string;
}

export function parseUri(uri: string): UriParts {
  const [repo, collection, rkey] = uri.replace("at://", "").split("/");
  return { repo, collection, rkey };
}

export function buildUri({ repo, collection, rkey }: Required<UriParts>): string {
  return `at://${repo}/${collection}/${rkey}`;
}

export function getRKey(record: { uri: string }): string {
  return record.uri.slice(record.uri.lastIndexOf("/") + 1);
}

/** Servers refuse a whole request for one address that they can't read. */
export function isFeedGeneratorUri(uri: string): boolean {
  const { repo, collection, rkey } = parseUri(uri);
  return (
    collection === "app.bsky.feed.generator" &&
    (isValidDid(repo) || isValidHandle(repo)) &&
    isValidRkey(rkey) &&
    uri === buildUri({ repo, collection, rkey })
  );
}

export function isListFeed(feedURI: string): boolean {
  return feedURI.includes("/app.bsky.graph.list/");
}

export function isFollowingFeedUri(feedURI: string): boolean {
  return feedURI === FOLLOWING_FEED_URI;
}

/** How the saved-feeds preference names a home tab. */
export function valueForPinnedItem(item: PinnedItem): string {
  return item.type === "timeline" ? FOLLOWING_FEED_URI : item.data.uri;
}

/** Feed feedback and seen-post reports go to the service that made the feed. */
export function getFeedGeneratorProxyUrl(
  feedGenerator: { did?: string | null } | null | undefined,
): string | null {
  return feedGenerator?.did ? `${feedGenerator.did}#bsky_fg` : null;
}
