import type { RefObject } from "preact";
import { useEffect, useLayoutEffect, useRef, useState } from "preact/hooks";
import { GuardedRow } from "../../core/kit/GuardedRow.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { statusRoute } from "../post/statusRoute.ts";
import { CatchupPostLine } from "./CatchupPostLine.tsx";
import type { CatchupLine } from "./catchupPosts.ts";

/** Lines drawn above and below the view */
const MARGIN = 15;

interface Window {
  first: number;
  last: number;
}

export interface CatchupListProps {
  lines: readonly CatchupLine[];
  instance: string;
  /** What scrolls */
  root: RefObject<HTMLElement>;
}

/**
 * Thousands of posts, of which only those near the view are drawn: all lines are equally high, so the others need no
 * elements.
 */
export function CatchupList({ lines, instance, root }: CatchupListProps) {
  const list = useRef<HTMLUListElement>(null);
  const probe = useRef<HTMLLIElement>(null);
  const [height, setHeight] = useState(0);
  const [shown, setShown] = useState<Window>({ first: 0, last: 2 * MARGIN });

  useLayoutEffect(() => {
    const scroller = root.current;
    const element = list.current;
    if (!scroller || !element || !probe.current) return;
    const measure = () => {
      const lineHeight = probe.current?.offsetHeight ?? 0;
      if (lineHeight === 0) return;
      setHeight(lineHeight);
      const top = scroller.getBoundingClientRect().top - element.getBoundingClientRect().top;
      const first = Math.max(0, Math.floor(top / lineHeight) - MARGIN);
      const last = Math.ceil((top + scroller.clientHeight) / lineHeight) + MARGIN;
      // Not at each pixel: a few lines at a time.
      setShown((before) =>
        Math.abs(before.first - first) < MARGIN / 3 && Math.abs(before.last - last) < MARGIN / 3
          ? before
          : { first, last },
      );
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(probe.current);
    observer.observe(scroller);
    scroller.addEventListener("scroll", measure, { passive: true });
    return () => {
      observer.disconnect();
      scroller.removeEventListener("scroll", measure);
    };
  }, [lines]);

  // The line with the focus may have left, and the keys with it.
  useEffect(() => {
    if (document.activeElement === document.body) root.current?.focus({ preventScroll: true });
  }, [shown, lines]);

  return (
    <ul ref={list} class="catchup-list" style={{ height: lines.length * height || undefined }}>
      <li ref={probe} class="catchup-probe" aria-hidden="true" />
      {lines.slice(shown.first, shown.last).map((line, index) => {
        const position = shown.first + index;
        return (
          <li
            key={line.post.id}
            class={line.isGroupStart ? "group-start" : undefined}
            style={{ top: position * height }}
            aria-setsize={lines.length}
            aria-posinset={position + 1}
          >
            <GuardedRow>
              {() => (
                <LazyCatchupPostLine
                  {...line}
                  to={statusRoute((line.post.reblog ?? line.post).id, instance)}
                />
              )}
            </GuardedRow>
          </li>
        );
      })}
    </ul>
  );
}

interface LazyCatchupPostLineProps extends Omit<CatchupLine, "isGroupStart"> {
  /** The page of the post */
  to: string;
}

/** Here only while it is near the view */
function LazyCatchupPostLine({ to, post, boosters }: LazyCatchupPostLineProps) {
  return (
    <Link to={to}>
      <CatchupPostLine post={post} boosters={boosters} />
    </Link>
  );
}

/** What the page's header covers */
const HEADER_PX = 56;

/** Moves the focus to the next or previous line, or to the first in view. */
export function moveInCatchup(root: HTMLElement, step: 1 | -1): void {
  const links = [...root.querySelectorAll<HTMLAnchorElement>(".catchup-list > li > a")];
  const focused = links.findIndex((link) => link === document.activeElement);
  const { top = 0, bottom = 0 } = links[focused]?.getBoundingClientRect() ?? {};
  const isInView = focused >= 0 && top < innerHeight && bottom > HEADER_PX;
  const next = isInView
    ? links[focused + step]
    : links.find((link) => link.getBoundingClientRect().top >= HEADER_PX);
  next?.focus({ preventScroll: true });
  next?.scrollIntoView({ block: isInView ? "center" : "nearest", inline: "nearest", behavior: "instant" });
}
