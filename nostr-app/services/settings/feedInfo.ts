import { isObject } from "./formats.ts";

const FEED_TYPES = ["following", "pinned", "relay", "relays"] as const;
export type FeedType = (typeof FEED_TYPES)[number];

/** The feed that an account reads. */
export interface FeedInfo {
  feedType: FeedType;
  /** A relay's address or a relay set's id. */
  id?: string;
  /** What a relay set was called when it was chosen; it may be on no list any more. */
  name?: string;
}

export function readFeedInfo(value: unknown): FeedInfo | undefined {
  if (!isObject(value)) return undefined;
  const feedType = FEED_TYPES.find((type) => type === value.feedType);
  return feedType && { feedType, ...(typeof value.id === "string" && { id: value.id }) };
}
