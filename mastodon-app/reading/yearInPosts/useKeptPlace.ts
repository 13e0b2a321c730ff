/*
 * Remembers how a year was left and restores it when the reader comes back to the same history
 * entry. `useKeptYear` reads the memory first, and its result is passed to `useKeptPlace`, which
 * scrolls back and writes a new entry at unmounting.
 */
import type { RefObject } from "preact";
import { useEffect, useRef, useState } from "preact/hooks";
import { HistoryMemory } from "../lists/HistoryMemory.ts";
import { useHistoryKey } from "../lists/useHistoryKey.ts";
import { noteRows, type SeenRows } from "../timeline/TimelineRow.tsx";
import type { YearSorting } from "./YearResults.tsx";
import type { PostType } from "./yearPosts.ts";

interface View {
  query: string;
  postType: PostType;
  sorting: YearSorting;
}

/** A year as somebody has left it */
export interface KeptYear extends View {
  scrollTop: number;
  /** How many posts were listed */
  count: number;
  seen: SeenRows;
}
/**
 * Lives outside the components, as it has to outlast the page that writes to it.
 */
const memory = new HistoryMemory<KeptYear>();

/** What Back returns to */
export function useKeptYear(): KeptYear | undefined {
  const getPlace = useHistoryKey();
  const [kept] = useState(() => memory.get(getPlace()));
  return kept;
}

/** Keeps the reader's place for Back, and finds it again as soon as the posts are listed. */
export function useKeptPlace(
  root: RefObject<HTMLElement>,
  view: View,
  { kept, isListed }: { kept: KeptYear | undefined; isListed: boolean },
) {
  const getPlace = useHistoryKey();
  const [seen] = useState<SeenRows>(() => kept?.seen ?? new Map());
  const returning = useRef(kept);
  // The cleanup below belongs to the first render and would otherwise keep the view of that time,
  // not the last query and sorting.
  const newest = useRef(view);
  newest.current = view;

  useEffect(
    () => () => {
      const page = root.current;
      if (!page) return;
      noteRows(page, seen);
      const count = page.querySelectorAll("[data-row]").length;
      memory.set(getPlace(), { ...newest.current, scrollTop: page.scrollTop, count, seen });
    },
    [],
  );
  useEffect(() => {
    // Before the posts are listed the page may be too short to scroll that far. Clearing the ref
    // afterwards makes this happen once, so later lists don't pull the reader back.
    if (!isListed || !returning.current) return;
    root.current?.scrollTo({ top: returning.current.scrollTop, behavior: "instant" });
    returning.current = undefined;
  }, [isListed]);

  return { seen, returning };
}
