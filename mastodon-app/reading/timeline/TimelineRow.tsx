import { type ComponentChildren, createContext, type RefObject } from "preact";
import { useContext, useEffect, useRef, useState } from "preact/hooks";
import { watchNearness } from "./nearness.ts";

/** What the rows of one list share */
export interface RowsValue {
  /** What scrolls */
  root: RefObject<HTMLElement>;
  /** How high the rows are that have left the view, by their keys */
  heights: Map<string, number>;
  /** Rows that the list opens with; the others come when they are reached. */
  opening?: ReadonlySet<string>;
}

export const RowsContext = createContext<RowsValue | undefined>(undefined);

interface TimelineRowProps {
  rowKey: string;
  class?: string;
  children: ComponentChildren;
}

/** Remembers the rows that are drawn, so that the list can come back as it was. */
export function noteHeights(list: Element, heights: Map<string, number>): void {
  for (const row of list.querySelectorAll<HTMLElement>("[data-row]")) {
    if (row.offsetHeight > 0) heights.set(row.dataset.row ?? "", row.offsetHeight);
  }
}

/** The stored posts that a row shows, for those who tidy up. */
const listPostKeys = (row: Element): string =>
  [...row.querySelectorAll<HTMLElement>("[data-state-post-id]")]
    .map(({ dataset }) => dataset.statePostId)
    .join(" ");

/** Whether the reader would miss the content: the focus is in it, a menu of it is open, or it plays. */
function isInUse(row: Element): boolean {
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
    () => Boolean(rows?.opening && !rows.opening.has(rowKey)) && rows?.heights.get(rowKey) !== undefined,
  );
  const postKeys = useRef("");

  useEffect(() => {
    const row = ref.current;
    const root = rows?.root.current;
    if (!row || !root) return;
    return watchNearness(row, root, ({ isIntersecting, boundingClientRect: { width, height } }) => {
      // A hidden page has no sizes.
      if (width === 0) return;
      if (!isIntersecting && !isInUse(row)) {
        rows.heights.set(rowKey, height);
        postKeys.current = listPostKeys(row) || postKeys.current;
        setFar(true);
      } else if (isIntersecting) setFar(false);
    });
  }, []);

  return (
    <li
      ref={ref}
      data-row={rowKey}
      class={className ? `timeline-row ${className}` : "timeline-row"}
      style={isFar ? { height: `${rows?.heights.get(rowKey)}px` } : undefined}
      data-state-post-ids={isFar ? postKeys.current : undefined}
    >
      {!isFar && children}
    </li>
  );
}
