import type { NostrEvent } from "nostr-tools/core";
import { npubEncode } from "nostr-tools/nip19";
import { CLIENT_SITE_URL, GROUP_CHAT_APP_URL } from "./constants/urls.ts";
import { getNoteBech32Id } from "./events/bech32Ids.ts";

/**
 * The only place that writes addresses of the client's pages. Public keys must be valid (`isValidPubkey`): those of
 * others' events may be anything, and a builder fails for what is no key.
 */

/** A code or id stays as it is given. */
type EventOrId = NostrEvent | string;

const toId = (event: EventOrId) => (typeof event === "string" ? event : getNoteBech32Id(event));

/** Leaves out what is empty. */
function toQuery(parameters: [name: string, value: string | number | undefined][]): string {
  const query = new URLSearchParams();
  for (const [name, value] of parameters) {
    if (value !== undefined && value !== "") query.append(name, String(value));
  }
  return query.toString();
}

export const toNote = (event: EventOrId) => `/notes/${toId(event)}`;

/** An absolute address, for people without this client. */
export const toNoteShareUrl = (event: EventOrId) => CLIENT_SITE_URL + toNote(event);

export interface NoteListOptions {
  /** Without "#". */
  hashtag?: string;
  search?: string;
  domain?: string;
  kinds?: number[];
}

export function toNoteList({ hashtag, search, domain, kinds = [] }: NoteListOptions): string {
  const query = toQuery([
    ["t", hashtag?.toLowerCase()],
    ...kinds.map((kind): [string, number] => ["k", kind]),
    ["s", search],
    ["d", domain],
  ]);
  return `/notes?${query}`;
}

export function toProfile(userId: string): string {
  return `/users/${/^(npub|nprofile)/.test(userId) ? userId : npubEncode(userId)}`;
}

export function toProfileList({ search, domain }: { search?: string; domain?: string }): string {
  return `/users?${toQuery([
    ["s", search],
    ["d", domain],
  ])}`;
}

export const toFollowingList = (pubkey: string) => `/users/${npubEncode(pubkey)}/following`;
export const toOthersRelaySettings = (pubkey: string) => `/users/${npubEncode(pubkey)}/relays`;

export interface SearchQuery {
  type: string;
  search: string;
  /** What was typed, when it was understood as something else. */
  input?: string;
}

export function toSearch(query?: SearchQuery): string {
  if (!query) return "/search";
  const parameters = new URLSearchParams({ t: query.type, q: query.search });
  if (query.input) parameters.set("i", query.input);
  return `/search?${parameters}`;
}

export const toExternalContent = (id: string) => `/external-content?id=${encodeURIComponent(id)}`;

export const toRelay = (url: string) => `/relays/${encodeURIComponent(url)}`;
export const toRelayReviews = (url: string) => `${toRelay(url)}/reviews`;

/** An absolute address that opens the client on the feed of relays. People are to read it, so little of it is encoded. */
export const toRelaySetShareUrl = (urls: readonly string[]) =>
  `${CLIENT_SITE_URL}/?${urls.map((url) => `r=${url.replace(/[&#+%]/g, encodeURIComponent)}`).join("&")}`;
export const toRelayShareUrl = (url: string) => toRelaySetShareUrl([url]);

export const toSettings = () => "/settings";
export const toRelaySettings = (tab?: "mailbox" | "favorite-relays") =>
  `/settings/relays${tab ? `#${tab}` : ""}`;
export const toWallet = () => "/settings/wallet";
export const toPostSettings = () => "/settings/posts";
export const toGeneralSettings = () => "/settings/general";
export const toAppearanceSettings = () => "/settings/appearance";
export const toTranslationSettings = () => "/settings/translation";
export const toEmojiPackSettings = () => "/settings/emoji-packs";
export const toSystemSettings = () => "/settings/system";
export const toAccountSettings = () => "/settings/account";

export const toEmojiSetEditor = (set?: EventOrId) => `/emoji-set-editor${set ? `/${toId(set)}` : ""}`;
export const toStandaloneEmojiEditor = () => "/standalone-emoji-editor";
export const toProfileEditor = () => "/profile-editor";
export const toMuteList = () => "/mutes";
export const toDuzero = () => "/duzero";
export const toBookmarks = () => "/bookmarks";
export const toFollowPack = (pack: EventOrId) => `/follow-packs/${toId(pack)}`;

/** Leads to the web app for group chats. */
export function toGroupChat(relayUrl: string, groupId: string): string {
  return `${GROUP_CHAT_APP_URL}/${relayUrl.replace(/^wss?:\/\//, "").replace(/\/$/, "")}/${groupId}`;
}

export const toUserAggregation = (feedId: string, pubkey: string) =>
  `/user-aggregation/${feedId}/${npubEncode(pubkey)}`;

export const toDm = (userId: string) => `/dms/${userId.startsWith("npub") ? userId : npubEncode(userId)}`;
