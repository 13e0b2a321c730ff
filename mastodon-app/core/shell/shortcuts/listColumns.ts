import type { Screens } from "../../start/screens.ts";
import type { Shortcut } from "../../state/states.ts";
import { getCurrentAccountID } from "../../storage/accounts.ts";
import { describeShortcut, type ReadShortcut, readShortcut, type ShortcutType } from "./shortcutTypes.ts";

/** The page that each type of shortcut has as a column. */
const COLUMNS = {
  following: "Following",
  notifications: "NotificationsPage",
  list: "ListTimeline",
  public: "PublicTimeline",
  bookmarks: "Bookmarks",
  favourites: "Favourites",
  hashtag: "HashtagTimeline",
  mentions: "Mentions",
  trending: "Trending",
  search: "SearchScreen",
  profile: "AccountStatuses",
} as const satisfies Partial<Record<ShortcutType, keyof Screens>>;

const hasColumn = (type: string): type is keyof typeof COLUMNS => Object.hasOwn(COLUMNS, type);

export interface ColumnInfo {
  /** Says all there is to say about a column, and so stays the same when others come and go. */
  key: string;
  screen: (typeof COLUMNS)[keyof typeof COLUMNS];
  fields: ReadShortcut["fields"];
}

/** Equal shortcuts are told apart by their number, so that each keeps its own column. */
export function listColumns(shortcuts: readonly (Readonly<Shortcut> | null)[]): ColumnInfo[] {
  const counts = new Map<string, number>();
  return shortcuts.flatMap((shortcut, position) => {
    const read = readShortcut(shortcut);
    if (!read || !hasColumn(read.type)) return [];
    if (describeShortcut(read, position).excludeViewMode?.includes("multi-column")) return [];
    const fields = read.type === "profile" ? { id: getCurrentAccountID() ?? "" } : read.fields;
    const name = `${read.type} ${JSON.stringify(fields)}`;
    const count = (counts.get(name) ?? 0) + 1;
    counts.set(name, count);
    return { key: `${name} ${count}`, screen: COLUMNS[read.type], fields };
  });
}
