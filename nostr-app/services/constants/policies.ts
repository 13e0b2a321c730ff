/** The value sets of settings and polls, stored and sent as the texts given here. */

export const PollType = { MULTIPLE_CHOICE: "multiplechoice", SINGLE_CHOICE: "singlechoice" } as const;
export type PollType = (typeof PollType)[keyof typeof PollType];

export const NotificationListStyle = { COMPACT: "compact", DETAILED: "detailed" } as const;
export type NotificationListStyle = (typeof NotificationListStyle)[keyof typeof NotificationListStyle];

export const MediaAutoLoadPolicy = { ALWAYS: "always", WIFI_ONLY: "wifi-only", NEVER: "never" } as const;
export type MediaAutoLoadPolicy = (typeof MediaAutoLoadPolicy)[keyof typeof MediaAutoLoadPolicy];

export const ProfilePictureAutoLoadPolicy = { ALWAYS: "always", NEVER: "never" } as const;
export type ProfilePictureAutoLoadPolicy =
  (typeof ProfilePictureAutoLoadPolicy)[keyof typeof ProfilePictureAutoLoadPolicy];

export const NsfwDisplayPolicy = { HIDE: "hide", HIDE_CONTENT: "hide_content", SHOW: "show" } as const;
export type NsfwDisplayPolicy = (typeof NsfwDisplayPolicy)[keyof typeof NsfwDisplayPolicy];

/** Places with a minimum trust score of their own. */
export const TrustScoreFilterId = {
  DEFAULT: "default",
  INTERACTIONS: "interactions",
  NOTIFICATIONS: "notifications",
  SEARCH: "search",
  HASHTAG: "hashtag",
  NAK: "nak",
  TRENDING: "trending",
  DM: "dm",
} as const;
export type TrustScoreFilterId = (typeof TrustScoreFilterId)[keyof typeof TrustScoreFilterId];

export const FeedTrustScoreFilterId = {
  ...TrustScoreFilterId,
  FOLLOWING: "following",
  PINNED: "pinned",
} as const;
export type FeedTrustScoreFilterId = (typeof FeedTrustScoreFilterId)[keyof typeof FeedTrustScoreFilterId];
