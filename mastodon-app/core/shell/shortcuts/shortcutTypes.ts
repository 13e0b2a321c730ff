import { clientApi } from "../../api/clients.ts";
import { hashtagRoute } from "../../content/hashtagRoute.ts";
import { type Message, msg } from "../../i18n/t.ts";
import { getListTitle } from "../../state/lists.ts";
import type { Shortcut } from "../../state/states.ts";
import { getCurrentAccount } from "../../storage/accounts.ts";
import { memoizeAsync } from "../../util/memoize.ts";
import { FOLLOWING_TITLE } from "./followingTitle.ts";

export const SHORTCUTS_LIMIT = 9;

/** The types that the form offers, in its order. */
export const SHORTCUT_TYPES = [
  "following",
  "mentions",
  "notifications",
  "list",
  "public",
  "trending",
  "search",
  "hashtag",
  "bookmarks",
  "favourites",
  "profile",
] as const;

export type ShortcutType = (typeof SHORTCUT_TYPES)[number] | "account-statuses";

export const SHORTCUT_TYPE_TITLES: Record<ShortcutType, Message> = {
  following: msg("Home / Following"),
  mentions: msg("Mentions"),
  notifications: msg("Notifications"),
  list: msg("Lists"),
  public: msg("Public (Local / Federated)"),
  trending: msg("Trending"),
  search: msg("Search"),
  hashtag: msg("Hashtag"),
  bookmarks: msg("Bookmarks"),
  favourites: msg("Likes"),
  profile: msg("Profile"),
  "account-statuses": msg("Account"),
};

export interface ShortcutField {
  name: string;
  /** A text, or a sign that is the same in every language */
  label: Message | "#" | "@";
  type: "text" | "checkbox" | "list";
  placeholder?: Message | string;
  isRequired?: boolean;
}

const SERVER: ShortcutField = {
  name: "instance",
  label: msg("Server"),
  type: "text",
  placeholder: msg("Optional, e.g. mastodon.social"),
};

export const SHORTCUT_TYPE_PARAMS: Partial<Record<ShortcutType, ShortcutField[]>> = {
  list: [{ name: "id", label: msg("List ID"), type: "list" }],
  public: [{ name: "local", label: msg("Local only"), type: "checkbox" }, SERVER],
  trending: [SERVER],
  search: [
    {
      name: "query",
      label: msg("Search term"),
      type: "text",
      placeholder: msg("Optional, unless for multi-column mode"),
    },
  ],
  hashtag: [
    {
      name: "hashtag",
      label: "#",
      type: "text",
      placeholder: msg("e.g. PixelArt (Max 5, space-separated)"),
      isRequired: true,
    },
    { name: "media", label: msg("Media only"), type: "checkbox" },
    SERVER,
  ],
  "account-statuses": [
    { name: "id", label: "@", type: "text", placeholder: "oda@lantern.example", isRequired: true },
  ],
};

export const SHORTCUT_TYPE_NOTES: Partial<Record<ShortcutType, Message>> = {
  list: msg(
    "Specific list is optional. For multi-column mode, list is required, else the column will not be shown.",
  ),
  search: msg("For multi-column mode, search term is required, else the column will not be shown."),
  hashtag: msg("Multiple hashtags are supported. Space-separated."),
};

const fetchAccountTitle = memoizeAsync(async (id: string): Promise<string> => {
  const { username, acct, displayName } = await clientApi().masto.v1.accounts.$select(id).fetch();
  return username || acct || displayName;
});

type Fields = Record<string, string>;

export interface FetchedTitle {
  fetchText: () => Promise<string>;
  /** Stands there when the server has no such thing any more */
  gone: Message;
}

export interface ShortcutInfo {
  id: string;
  /** A message, a text as it is, or one that has to be asked for */
  title: Message | { text: string } | FetchedTitle;
  subtitle?: string;
  path: string;
  icon: string;
  /** The avatar in place of the icon */
  avatar?: string;
  /** The view modes that have no place for it */
  excludeViewMode?: string[];
}

const getInstance = ({ instance }: Fields) => instance || clientApi().instance;
const plain = (id: string, title: Message, path: string, icon: string) => () => ({ id, title, path, icon });

const COLUMNS = ["multi-column"];

const SHORTCUT_DEFINITIONS: Record<ShortcutType, (fields: Fields, position: number) => ShortcutInfo> = {
  following: (_, position) => ({
    id: "home",
    title: position === 0 ? msg("Home") : FOLLOWING_TITLE,
    path: "/",
    icon: "home",
  }),
  mentions: plain("mentions", msg("Mentions"), "/mentions", "at"),
  notifications: plain("notifications", msg("Notifications"), "/notifications", "notification"),
  list: ({ id }) => ({
    id: id ? "list" : "lists",
    title: id ? { fetchText: () => getListTitle(id), gone: msg("Deleted list") } : msg("Lists"),
    path: id ? `/l/${id}` : "/l",
    icon: "list",
    excludeViewMode: id ? undefined : COLUMNS,
  }),
  public: (fields) => ({
    id: "public",
    title: fields.local ? msg("Local") : msg("Federated"),
    subtitle: getInstance(fields),
    path: `/${getInstance(fields)}/p${fields.local ? "/l" : ""}`,
    icon: fields.local ? "building" : "earth",
  }),
  trending: (fields) => ({
    id: "trending",
    title: msg("Trending"),
    subtitle: getInstance(fields),
    path: `/${getInstance(fields)}/trending`,
    icon: "chart",
  }),
  search: ({ query }) => ({
    id: "search",
    title: query ? { text: `“${query}”` } : msg("Search"),
    path: query ? `/search?q=${encodeURIComponent(query)}&type=statuses` : "/search",
    icon: "search",
    excludeViewMode: query ? undefined : COLUMNS,
  }),
  profile: () => {
    const info = getCurrentAccount()?.info;
    return {
      id: "profile",
      title: msg("Profile"),
      path: `/${getInstance({})}/a/${info?.id ?? ""}?replies=1`,
      icon: "user",
      avatar: info?.avatarStatic || info?.avatar,
    };
  },
  "account-statuses": ({ id = "" }) => ({
    id: "account-statuses",
    title: { fetchText: () => fetchAccountTitle(id), gone: msg("Account") },
    path: `/${getInstance({})}/a/${id}`,
    icon: "user",
  }),
  bookmarks: plain("bookmarks", msg("Bookmarks"), "/b", "bookmark"),
  favourites: plain("favourites", msg("Likes"), "/f", "heart"),
  hashtag: (fields) => {
    const { hashtag = "", media } = fields;
    const tags = hashtag.trim().replace(/\s+/g, "+");
    return {
      id: "hashtag",
      // An import can lack it.
      title: tags ? { text: hashtag } : msg("Hashtag"),
      subtitle: getInstance(fields),
      path: `${hashtagRoute(tags, getInstance(fields))}${media ? "?media=1" : ""}`,
      icon: "hashtag",
      excludeViewMode: tags ? undefined : COLUMNS,
    };
  },
};

const isType = (type: string): type is ShortcutType => Object.hasOwn(SHORTCUT_DEFINITIONS, type);

export interface ReadShortcut {
  type: ShortcutType;
  /** What the user chose for it: the type's own fields, each a text */
  fields: Fields;
}

/** Imports can hold anything, also objects that fail when they are turned into a text. */
function toText(value: unknown): string {
  return typeof value === "object" || typeof value === "undefined" ? "" : String(value);
}

/** Null for what is no shortcut that this client knows. */
export function readShortcut(shortcut: Readonly<Shortcut> | null | undefined): ReadShortcut | null {
  const type = toText(shortcut?.type);
  if (!shortcut || !isType(type)) return null;
  const names = SHORTCUT_TYPE_PARAMS[type]?.map(({ name }) => name) ?? [];
  const given = names.filter((name) => Object.hasOwn(shortcut, name));
  return { type, fields: Object.fromEntries(given.map((name) => [name, toText(shortcut[name])])) };
}

/** How a shortcut shows itself; `position` is its place in the list. */
export function describeShortcut({ type, fields }: ReadShortcut, position: number): ShortcutInfo {
  return SHORTCUT_DEFINITIONS[type](fields, position);
}
