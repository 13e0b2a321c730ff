import { useEffect, useRef, useState } from "preact/hooks";
import { useSnapshot } from "valtio";
import { t } from "../../i18n/t.ts";
import { isRTL } from "../../kit/isRTL.ts";
import { useKeys } from "../../kit/useKeys.ts";
import { useTitle } from "../../kit/useTitle.ts";
import { getScreen, type Screens } from "../../start/screens.ts";
import { states } from "../../state/states.ts";
import { getCurrentAccountID } from "../../storage/accounts.ts";
import { describeShortcut, type ReadShortcut, readShortcut, type ShortcutType } from "./shortcutTypes.ts";
import "./Columns.css";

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

interface ColumnInfo {
  key: string;
  name: (typeof COLUMNS)[keyof typeof COLUMNS];
  fields: ReadShortcut["fields"];
}

/** Equal shortcuts are told apart by their number, so that each keeps its own column. */
function listColumns(shortcuts: readonly unknown[]): ColumnInfo[] {
  const counts = new Map<string, number>();
  return shortcuts.flatMap((shortcut, position) => {
    const read = readShortcut(Object(shortcut));
    if (!read || !hasColumn(read.type) || describeShortcut(read, position).isColumnless) return [];
    const fields = read.type === "profile" ? { id: getCurrentAccountID() ?? "" } : read.fields;
    const name = `${read.type} ${JSON.stringify(fields)}`;
    const count = (counts.get(name) ?? 0) + 1;
    counts.set(name, count);
    return { key: `${name} ${count}`, name: COLUMNS[read.type], fields };
  });
}

/** One more column a frame, so that a desk of ten is there at once and never stands still. */
function useGrowingCount(count: number): number {
  const [shown, setShown] = useState(1);
  useEffect(() => {
    if (shown >= count) return;
    const frame = requestAnimationFrame(() => setShown(shown + 1));
    return () => cancelAnimationFrame(frame);
  }, [shown, count]);
  return Math.min(shown, count);
}

const isHeader = (target: Element) =>
  target.closest(".deck header, .deck-head") && !target.closest("a, button");

export function Columns() {
  useTitle(t("Home"), "/");
  const { shortcuts } = useSnapshot(states);
  const columns = listColumns(shortcuts);
  const shown = useGrowingCount(columns.length);
  const ref = useRef<HTMLDivElement>(null);

  const getColumns = () => [...(ref.current?.children ?? [])].filter((each) => each instanceof HTMLElement);
  function focusColumn(position: number) {
    const column = getColumns()[position];
    column?.focus({ preventScroll: true });
    column?.scrollIntoView({ block: "nearest", inline: "nearest" });
  }
  function move(step: 1 | -1) {
    const focused = getColumns().findIndex((column) => column.matches(":focus-within"));
    const direction = isRTL() ? -step : step;
    if (focused < 0) focusColumn(direction > 0 ? 1 : 0);
    else focusColumn(Math.min(Math.max(focused + direction, 0), getColumns().length - 1));
  }
  useKeys({
    ...Object.fromEntries(
      Array.from({ length: 9 }, (_, position) => [String(position + 1), () => focusColumn(position)]),
    ),
    "[": () => move(-1),
    "]": () => move(1),
  });

  function handleFocus({ target }: FocusEvent) {
    for (const column of getColumns()) {
      column.classList.toggle("focus", target instanceof Node && column.contains(target));
    }
  }

  function handleContextMenu(event: MouseEvent) {
    if (!(event.target instanceof Element) || !isHeader(event.target)) return;
    event.preventDefault();
    states.showShortcutsSettings = true;
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the menu lies in the navigation too
    <div id="columns" ref={ref} onFocusCapture={handleFocus} onContextMenu={handleContextMenu}>
      {columns.slice(0, shown).map(({ key, name, fields }) => {
        const Column = getScreen(name);
        return Column ? <Column key={key} {...fields} columnMode /> : null;
      })}
    </div>
  );
}
