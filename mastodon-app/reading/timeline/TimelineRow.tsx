import { type ComponentChildren, createContext, type RefObject } from "preact";
import { useContext, useEffect, useLayoutEffect, useRef, useState } from "preact/hooks";
import { watchNearness } from "./nearness.ts";
import { findSeenPlace, restoreSeenPlace, type SeenPlace } from "./scrollAnchor.ts";

/** What is remembered of a row that has left the view */
interface SeenRow {
  /** Absent while the height is a guess */
  width?: number;
  height: number;
  /** The stored posts that it shows, for those who tidy up */
  postKeys?: string;
}

/** Rows by their keys */
export type SeenRows = Map<string, SeenRow>;

/** What the rows of one list share */
export interface RowsValue {
  /** What scrolls */
  root: RefObject<HTMLElement>;
  seen: SeenRows;
  /** Rows that the list opens with; the others come when they are reached. */
  opening?: ReadonlySet<string>;
}

export const RowsContext = createContext<RowsValue | undefined>(undefined);

interface TimelineRowProps {
  rowKey: string;
  class?: string;
  children: ComponentChildren;
}

function noteRow(row: HTMLElement, height: number, seen: SeenRows): void {
  const { row: key = "" } = row.dataset;
  const posts = row.querySelectorAll<HTMLElement>("[data-state-post-id], [data-state-post-ids]");
  const keys = [...posts].flatMap(({ dataset }) => [dataset.statePostId, dataset.statePostIds]);
  const postKeys = keys.filter(Boolean).join(" ");
  // A row that was far away already shows nothing, and has the height that it had then.
  const known = row.firstElementChild ? { postKeys, width: row.offsetWidth } : seen.get(key);
  seen.set(key, { ...known, height });
}

/** Remembers the rows that are drawn, so that the list can come back as it was. */
export function noteRows(list: Element, seen: SeenRows): void {
  for (const row of list.querySelectorAll<HTMLElement>("[data-row]")) {
    if (row.offsetHeight > 0) noteRow(row, row.offsetHeight, seen);
  }
}

/** Whether the reader would miss the content: the focus is in it, a menu of it is open, or it plays. */
export function isInUse(row: Element): boolean {
  if (row.contains(document.activeElement) || row.querySelector(".status-menu-open")) return true;
  return [...row.querySelectorAll<HTMLMediaElement>("video, audio")].some(
    ({ paused, muted }) => !paused && !muted,
  );
}

/** A row of a long list. Far out of view only its height stays, so that the list is as smooth as at its start. */
export function TimelineRow({ rowKey, class: className, children }: TimelineRowProps) {
  const rows = useContext(RowsContext);
  const ref = useRef<HTMLLIElement>(null);
  const [isFar, setFar] = useState(
    () => Boolean(rows?.opening && !rows.opening.has(rowKey)) && rows?.seen.has(rowKey),
  );
  const held = useRef<SeenPlace>();
  const seen = isFar ? rows?.seen.get(rowKey) : undefined;

  useEffect(() => {
    const row = ref.current;
    const root = rows?.root.current;
    if (!row || !root) return;
    return watchNearness(row, root, ({ isIntersecting, boundingClientRect: { width, height } }) => {
      // A hidden page has no sizes.
      if (width === 0) return;
      if (!isIntersecting && !isInUse(row)) {
        noteRow(row, height, rows.seen);
        setFar(true);
      } else if (isIntersecting) {
        // It gets another height, and what is being read stays where it is.
        const { width: seenWidth = row.offsetWidth } = rows.seen.get(rowKey) ?? {};
        if (!row.firstElementChild && seenWidth !== row.offsetWidth) held.current = findSeenPlace(root);
        setFar(false);
      }
    });
  }, []);

  useLayoutEffect(() => {
    const root = rows?.root.current;
    if (root && held.current) restoreSeenPlace(root, held.current);
    held.current = undefined;
  }, [isFar]);

  return (
    <li
      ref={ref}
      data-row={rowKey}
      class={className ? `timeline-row ${className}` : "timeline-row"}
      style={seen && { height: `${seen.height}px` }}
      data-state-post-ids={seen?.postKeys}
    >
      {!isFar && children}
    </li>
  );
}
