import type { RefObject } from "preact";
import { useRef, useState } from "preact/hooks";
import { isRTL } from "../../core/kit/isRTL.ts";

interface Carousel<Strip extends HTMLElement> {
  ref: RefObject<Strip>;
  current: number;
  /** For the strip that scrolls */
  onScroll: () => void;
  scrollToPage: (page: number, behavior?: ScrollBehavior) => void;
}

/** A strip of pages that is swiped from one to the next. */
export function useCarousel<Strip extends HTMLElement>(first = 0): Carousel<Strip> {
  const ref = useRef<Strip>(null);
  const [current, setCurrent] = useState(first);
  return {
    ref,
    current,
    onScroll() {
      const { scrollLeft = 0, clientWidth = 0 } = ref.current ?? {};
      // A strip that isn't laid out tells nothing.
      if (clientWidth > 0) setCurrent(Math.round(Math.abs(scrollLeft) / clientWidth));
    },
    scrollToPage(page, behavior = "smooth") {
      const width = ref.current?.clientWidth ?? 0;
      ref.current?.scrollTo({ left: page * width * (isRTL() ? -1 : 1), behavior });
    },
  };
}
