import * as kinds from "nostr-tools/kinds";

/** Event kinds that the client names itself, beside those of the protocol library. */
export const AdditionalKind = {
  EXTERNAL_CONTENT_REACTION: 17,
  SEAL: 13,
  RUMOR_CHAT: 14,
  RUMOR_FILE: 15,
  PICTURE: 20,
  VIDEO: 21,
  SHORT_VIDEO: 22,
  GIFT_WRAP: 1059,
  POLL: 1068,
  POLL_RESPONSE: 1018,
  COMMENT: 1111,
  VOICE: 1222,
  VOICE_COMMENT: 1244,
  /** This client's own: a device tells others its key. */
  CLIENT_KEY_ANNOUNCEMENT: 4454,
  /** This client's own: the encryption key of an account goes from one device to another. */
  KEY_TRANSFER: 4455,
  PINNED_USERS: 10010,
  FAVORITE_RELAYS: 10012,
  /** This client's own: an account tells others the key for its private messages. */
  ENCRYPTION_KEY_ANNOUNCEMENT: 10044,
  DM_RELAYS: 10050,
  BLOSSOM_SERVER_LIST: 10063,
  FOLLOW_PACK: 39089,
  RELAY_REVIEW: 31987,
  GROUP_METADATA: 39000,
  ADDRESSABLE_NORMAL_VIDEO: 34235,
  ADDRESSABLE_SHORT_VIDEO: 34236,
} as const;

/** `d` values of the application data that the client publishes for itself. */
export const ApplicationDataKey = { NOTIFICATIONS_SEEN_AT: "seen_notifications_at" } as const;

/** What feeds show until the user chooses. */
export const DEFAULT_SHOW_KINDS: readonly number[] = [
  kinds.ShortTextNote,
  kinds.Repost,
  kinds.GenericRepost,
  AdditionalKind.PICTURE,
  AdditionalKind.VIDEO,
  AdditionalKind.SHORT_VIDEO,
  AdditionalKind.POLL,
  AdditionalKind.COMMENT,
  AdditionalKind.VOICE,
  AdditionalKind.VOICE_COMMENT,
  kinds.Highlights,
  kinds.LongFormArticle,
  AdditionalKind.ADDRESSABLE_NORMAL_VIDEO,
  AdditionalKind.ADDRESSABLE_SHORT_VIDEO,
];

/** What the client can draw. */
export const SUPPORTED_KINDS: readonly number[] = [
  ...DEFAULT_SHOW_KINDS,
  AdditionalKind.RELAY_REVIEW,
  AdditionalKind.FAVORITE_RELAYS,
  kinds.Emojisets,
  AdditionalKind.FOLLOW_PACK,
  kinds.Reaction,
  kinds.Zap,
  AdditionalKind.EXTERNAL_CONTENT_REACTION,
  kinds.CommunityDefinition,
  kinds.LiveEvent,
  AdditionalKind.GROUP_METADATA,
];
