/** The object stores of the client's database. */
export const StoreName = {
  PROFILE_EVENTS: "profileEvents",
  RELAY_LIST_EVENTS: "relayListEvents",
  FOLLOW_LIST_EVENTS: "followListEvents",
  MUTE_LIST_EVENTS: "muteListEvents",
  BOOKMARK_LIST_EVENTS: "bookmarkListEvents",
  BLOSSOM_SERVER_LIST_EVENTS: "blossomServerListEvents",
  USER_EMOJI_LIST_EVENTS: "userEmojiListEvents",
  EMOJI_SET_EVENTS: "emojiSetEvents",
  PIN_LIST_EVENTS: "pinListEvents",
  FAVORITE_RELAYS: "favoriteRelays",
  RELAY_SETS: "relaySets",
  FOLLOWING_FAVORITE_RELAYS: "followingFavoriteRelays",
  RELAY_INFOS: "relayInfos",
  DECRYPTED_CONTENTS: "decryptedContents",
  PINNED_USERS_EVENTS: "pinnedUsersEvents",
  EVENTS: "events",
  DM_CONVERSATIONS: "dmConversations",
  DM_MESSAGES: "dmMessages",
  DM_RELAYS_EVENTS: "dmRelaysEvents",
  ENCRYPTION_KEY_ANNOUNCEMENT_EVENTS: "encryptionKeyAnnouncementEvents",
  FAVORITE_GIFS: "favoriteGifs",
  RECENT_GIFS: "recentGifs",
  POST_DRAFTS: "postDrafts",
  /** Of earlier versions, as is the next one. */
  MUTE_DECRYPTED_TAGS: "muteDecryptedTags",
  RELAY_INFO_EVENTS: "relayInfoEvents",
} as const;
/**
 * Type and object share one name, so `StoreName` serves as both. Thanks to `as const` this is the
 * union of the texts listed above, not plain `string`, and a misspelt store name fails to compile.
 */
export type StoreName = (typeof StoreName)[keyof typeof StoreName];

/**
 * `CACHED_VALUE_STORES` takes over the values of this map, so a kind added here also gets its
 * store made by `upgradeDatabase`, with `key` as key path. That happens only during an upgrade: a
 * new store needs a higher `DATABASE_VERSION` too, or existing databases go without it.
 */
const STORES_BY_KIND = new Map<number, StoreName>([
  [0, StoreName.PROFILE_EVENTS],
  [3, StoreName.FOLLOW_LIST_EVENTS],
  [10000, StoreName.MUTE_LIST_EVENTS],
  [10001, StoreName.PIN_LIST_EVENTS],
  [10002, StoreName.RELAY_LIST_EVENTS],
  [10003, StoreName.BOOKMARK_LIST_EVENTS],
  [10010, StoreName.PINNED_USERS_EVENTS],
  [10012, StoreName.FAVORITE_RELAYS],
  [10030, StoreName.USER_EMOJI_LIST_EVENTS],
  [10044, StoreName.ENCRYPTION_KEY_ANNOUNCEMENT_EVENTS],
  [10050, StoreName.DM_RELAYS_EVENTS],
  [10063, StoreName.BLOSSOM_SERVER_LIST_EVENTS],
  [30002, StoreName.RELAY_SETS],
  [30030, StoreName.EMOJI_SET_EVENTS],
]);

/** Where the newest event of a kind is kept, if it is. */
export function getStoreNameByKind(kind: number): StoreName | undefined {
  // Kind 10002 gives "relayListEvents"; kind 1 isn't in the map and gives undefined. `readEntry`
  // takes that as nothing stored, while `findStoreName` throws.
  return STORES_BY_KIND.get(kind);
}

/** Stores whose records have the form of `CachedValueRecord`. */
export const CACHED_VALUE_STORES: readonly StoreName[] = [
  ...STORES_BY_KIND.values(),
  StoreName.DECRYPTED_CONTENTS,
  StoreName.FOLLOWING_FAVORITE_RELAYS,
  StoreName.RELAY_INFOS,
];
