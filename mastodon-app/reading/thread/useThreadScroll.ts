import type { RefObject } from "preact";
import { useLayoutEffect, useRef } from "preact/hooks";
import type { ThreadEntry } from "./buildThread.ts";
import { threadMemory } from "./threadMemory.ts";

const getHeroTop = (deck: HTMLElement | null) => deck?.querySelector<HTMLElement>(".hero")?.offsetTop;

/** Puts a thread where it was left, and holds the post still when others come above it. */
export function useThreadScroll(
  deck: RefObject<HTMLElement>,
  id: string,
  entries: readonly ThreadEntry[],
  isDrawn: boolean,
): void {
  const drawn = useRef<{ id: string; entries: readonly ThreadEntry[] }>();
  const topBefore = useRef<number>();
  // The page still shows the list before.
  if (drawn.current && drawn.current.entries !== entries) topBefore.current = getHeroTop(deck.current);

  useLayoutEffect(() => {
    const element = deck.current;
    const top = getHeroTop(element);
    if (!element || !isDrawn || top === undefined) return;
    if (drawn.current?.id !== id) element.scrollTop = threadMemory.scrollPositions.get(id) ?? 0;
    else if (topBefore.current !== undefined) element.scrollTop += top - topBefore.current;
    drawn.current = { id, entries };
    topBefore.current = undefined;
  }, [id, entries, isDrawn]);
}
