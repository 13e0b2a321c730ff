import type { NostrEvent } from "nostr-tools/core";
import { BookmarkList, Contacts, Emojisets, Mutelist, Pinlist, UserEmojiList } from "nostr-tools/kinds";
import { AdditionalKind } from "../../constants/kinds.ts";
import { parseCoordinate } from "../../events/coordinates.ts";
import { getPubkeysFromPTags, getServersFromServerTags, getTagValues } from "../../events/tags.ts";
import { normalizeUrl } from "../../util/url.ts";
import { isWebsocketUrl } from "../../util/urlTests.ts";
import type { AuthorEvents } from "./authorEvents.ts";

/** The lists that people keep. What is stored answers at once; `isUpdated` has the relays asked behind the scenes. */
export function createUserLists({ fetchReplaceableEvent, updateReplaceableEventCache }: AuthorEvents) {
  const fetchList = (kind: number) => (pubkey: string) => fetchReplaceableEvent(pubkey, kind);

  function fetchBlossomServerListEvent(
    pubkey: string,
    isUpdated = true,
    isDatabaseSkipped = false,
  ): Promise<NostrEvent | null> {
    const kind = AdditionalKind.BLOSSOM_SERVER_LIST;
    return fetchReplaceableEvent(pubkey, kind, undefined, isUpdated, isDatabaseSkipped);
  }

  function fetchFollowListEvent(pubkey: string, isUpdated = true): Promise<NostrEvent | null> {
    return fetchReplaceableEvent(pubkey, Contacts, undefined, isUpdated);
  }

  function fetchDmRelaysEvent(
    pubkey: string,
    isUpdated = true,
    isDatabaseSkipped = false,
  ): Promise<NostrEvent | null> {
    return fetchReplaceableEvent(pubkey, AdditionalKind.DM_RELAYS, undefined, isUpdated, isDatabaseSkipped);
  }

  return {
    fetchFollowListEvent,
    async fetchFollowings(pubkey: string, isUpdated = true): Promise<string[]> {
      return getPubkeysFromPTags((await fetchFollowListEvent(pubkey, isUpdated))?.tags ?? []);
    },

    fetchMuteListEvent: fetchList(Mutelist),
    fetchPinListEvent: fetchList(Pinlist),
    fetchBookmarkListEvent: fetchList(BookmarkList),
    fetchPinnedUsersList: fetchList(AdditionalKind.PINNED_USERS),
    fetchUserEmojiListEvent: fetchList(UserEmojiList),

    /** The key with which private messages to somebody are encrypted. */
    fetchEncryptionKeyAnnouncementEvent(
      pubkey: string,
      isUpdated = true,
      isDatabaseSkipped = false,
    ): Promise<NostrEvent | null> {
      const kind = AdditionalKind.ENCRYPTION_KEY_ANNOUNCEMENT;
      return fetchReplaceableEvent(pubkey, kind, undefined, isUpdated, isDatabaseSkipped);
    },

    fetchDmRelaysEvent,
    async fetchDmRelays(pubkey: string, isUpdated = true, isDatabaseSkipped = false): Promise<string[]> {
      const event = await fetchDmRelaysEvent(pubkey, isUpdated, isDatabaseSkipped);
      const urls = event ? getTagValues(event, "relay").map(normalizeUrl) : [];
      return [...new Set(urls)].filter(isWebsocketUrl);
    },

    fetchBlossomServerListEvent,
    async fetchBlossomServerList(pubkey: string): Promise<string[]> {
      return getServersFromServerTags((await fetchBlossomServerListEvent(pubkey))?.tags ?? []);
    },

    /** One entry for each coordinate that names an emoji set; the others are left out. */
    fetchEmojiSetEvents(
      coordinates: string[],
      isUpdated = true,
      isDatabaseSkipped = false,
    ): Promise<(NostrEvent | null)[]> {
      const sets = coordinates
        .map(parseCoordinate)
        .filter(({ kind, pubkey }) => kind === Emojisets && pubkey);
      return Promise.all(
        sets.map(({ kind, pubkey, identifier }) =>
          fetchReplaceableEvent(pubkey, kind, identifier, isUpdated, isDatabaseSkipped),
        ),
      );
    },

    updateFollowListCache: updateReplaceableEventCache,
    updateEncryptionKeyAnnouncementCache: updateReplaceableEventCache,
    updateEmojiSetCache: updateReplaceableEventCache,
    updateBlossomServerListEventCache: updateReplaceableEventCache,
  };
}
export type UserLists = ReturnType<typeof createUserLists>;
