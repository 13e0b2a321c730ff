/*
 * Holds the scrolling part of a menu panel and the strips at its ends that scroll it. The hook
 * owns the list element and two flags, and its result is passed whole into the component, which
 * fills in the element. Scrolling measures again by itself, but the first measurement is left to
 * the caller, so until then no strip appears.
 */
import { ChevronDown, ChevronUp } from "lucide-react";
import { type ReactNode, useCallback, useRef, useState } from "react";
import { joinClasses } from "../joinClasses.ts";
import { allowOwnScrolling } from "./menuScrolling.ts";
import "./Panel.css";

/** The scrolling list inside a menu's panel. Tell `measure` when the panel has its final size. */
export function useMenuList() {
  const list = useRef<HTMLDivElement | null>(null);
  const [canScrollUp, setCanScrollUp] = useState(false);
  const [canScrollDown, setCanScrollDown] = useState(false);

  // Before the list is attached it changes nothing. The pixel of slack absorbs fractional
  // positions: with heights 500 and 200, a position of 299.5 is not below 299 and counts as the
  // bottom.
  const measure = useCallback(() => {
    if (!list.current) return;
    const { scrollTop, scrollHeight, clientHeight } = list.current;
    setCanScrollUp(scrollTop > 0);
    // Heights are rounded, the position is not.
    setCanScrollDown(scrollTop < scrollHeight - clientHeight - 1);
  }, []);

  return { list, measure, canScrollUp, canScrollDown };
}

interface MenuListProps extends ReturnType<typeof useMenuList> {
  showScrollButtons: boolean;
  className?: string | undefined;
  children: ReactNode;
}

export function MenuList({
  list,
  measure,
  canScrollUp,
  canScrollDown,
  showScrollButtons,
  className,
  children,
}: MenuListProps) {
  // Kept stable because React detaches and attaches again whenever a ref callback changes. The
  // returned function removes the wheel and touch listeners on detaching.
  const attachList = useCallback(
    (element: HTMLDivElement | null) => {
      list.current = element;
      return allowOwnScrolling(element);
    },
    [list],
  );
  const scrollTo = (top: number) => list.current?.scrollTo({ top, behavior: "smooth" });

  return (
    <>
      <div ref={attachList} className={joinClasses("menu-list", className)} onScroll={measure}>
        {children}
      </div>
      {showScrollButtons && canScrollUp && (
        <ScrollStrip end="top" onScroll={() => scrollTo(0)}>
          <ChevronUp aria-hidden />
        </ScrollStrip>
      )}
      {showScrollButtons && canScrollDown && (
        <ScrollStrip end="bottom" onScroll={() => scrollTo(list.current?.scrollHeight ?? 0)}>
          <ChevronDown aria-hidden />
        </ScrollStrip>
      )}
    </>
  );
}

interface ScrollStripProps {
  end: "top" | "bottom";
  onScroll: () => void;
  children: ReactNode;
}

/** Keys move through the entries themselves, so the strip is for pointers only. */
function ScrollStrip({ end, onScroll, children }: ScrollStripProps) {
  // Resting the pointer on the strip is enough to scroll to that end.
  return (
    <button
      type="button"
      tabIndex={-1}
      aria-hidden
      className="menu-strip"
      data-end={end}
      onClick={onScroll}
      onPointerEnter={onScroll}
    >
      {children}
    </button>
  );
}
