import type { NostrEvent } from "nostr-tools/core";
import * as kinds from "nostr-tools/kinds";
import { AdditionalKind, ApplicationDataKey } from "../constants/kinds.ts";
import type { RelaySet } from "../relays/relaySet.ts";
import { randomString } from "../util/randomString.ts";
import { createDraftEvent } from "./draftEvent.ts";
import type { EmojiInfo } from "./emojis.ts";
import type { RelayList } from "./relayList.ts";
import {
  buildATag,
  buildDTag,
  buildEmojiTag,
  buildRelayTag,
  buildRTag,
  buildServerTag,
  buildTitleTag,
} from "./tagBuilders.ts";

/** Most lists keep the tags and the content that they are given: what this client doesn't know must survive it. */
const createListBuilder =
  (kind: number) =>
  (tags: string[][], content = "") =>
    createDraftEvent(kind, tags, content);

export const createFollowListDraftEvent = createListBuilder(kinds.Contacts);
/** The content holds the private part, encrypted. */
export const createMuteListDraftEvent = createListBuilder(kinds.Mutelist);
/** The same. */
export const createPinnedUsersDraftEvent = createListBuilder(AdditionalKind.PINNED_USERS);
export const createBookmarkDraftEvent = createListBuilder(kinds.BookmarkList);
export const createPinListDraftEvent = createListBuilder(kinds.Pinlist);
export const createUserEmojiListDraftEvent = createListBuilder(kinds.UserEmojiList);

/** The content is the profile's JSON text. */
export function createProfileDraftEvent(content: string, tags: string[][] = []) {
  return createDraftEvent(kinds.Metadata, tags, content);
}

export function createRelayListDraftEvent(relays: RelayList["originalRelays"]) {
  return createDraftEvent(
    kinds.RelayList,
    relays.map(({ url, scope }) => buildRTag(url, scope)),
  );
}

export function createRelaySetDraftEvent({ id, name, relayUrls }: Omit<RelaySet, "aTag">, content = "") {
  return createDraftEvent(
    kinds.Relaysets,
    [buildDTag(id), buildTitleTag(name), ...relayUrls.map(buildRelayTag)],
    content,
  );
}

/** Relay sets are given by their events, or by tags that name them already. */
export function createFavoriteRelaysDraftEvent(
  urls: string[],
  relaySets: (NostrEvent | string[])[],
  content = "",
) {
  const setTags = relaySets.map((set) => (Array.isArray(set) ? set : buildATag(set)));
  return createDraftEvent(AdditionalKind.FAVORITE_RELAYS, [...urls.map(buildRelayTag), ...setTags], content);
}

export function createDmRelaysDraftEvent(urls: string[]) {
  return createDraftEvent(AdditionalKind.DM_RELAYS, urls.map(buildRelayTag));
}

export function createBlossomServerListDraftEvent(urls: string[]) {
  return createDraftEvent(AdditionalKind.BLOSSOM_SERVER_LIST, urls.map(buildServerTag));
}

export function createEmojiSetDraftEvent(
  emojis: EmojiInfo[],
  title: string,
  d = randomString(16),
  content = "",
) {
  return createDraftEvent(
    kinds.Emojisets,
    [buildDTag(d), buildTitleTag(title), ...emojis.map(buildEmojiTag)],
    content,
  );
}

/** Its date tells the user's other devices how far notifications are read. */
export function createSeenNotificationsAtDraftEvent() {
  return createDraftEvent(
    kinds.Application,
    [buildDTag(ApplicationDataKey.NOTIFICATIONS_SEEN_AT)],
    "Records read time to sync notification status across devices.",
  );
}
