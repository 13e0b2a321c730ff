import type { RefObject } from "preact";
import { useRef } from "preact/hooks";
import { measureTogether } from "../../util/measureTogether.ts";
import { useResizeObserver } from "./useResizeObserver.ts";

export interface TruncatedOptions {
  className?: string;
  onTruncated?: (isTruncated: boolean) => void;
}

function isTruncated(element: HTMLElement, height: number): boolean {
  const { maxHeight, height: styledHeight } = getComputedStyle(element);
  return (
    element.scrollHeight > height && element.scrollHeight > Number.parseInt(maxHeight || styledHeight, 10)
  );
}

/** Marks an element with a class while its content is higher than the place it has. Give the result to it as `ref`. */
export function useTruncated<Element extends HTMLElement = HTMLDivElement>({
  className = "truncated",
  onTruncated,
}: TruncatedOptions = {}): RefObject<Element> {
  const ref = useRef<Element>(null);
  const last = useRef<boolean>(null);

  useResizeObserver({
    ref,
    box: "border-box",
    onResize: ({ height }) => {
      const element = ref.current;
      if (!element) return;
      measureTogether(
        () => isTruncated(element, height),
        (isNow) => {
          element.classList.toggle(className, isNow);
          if (last.current !== isNow) onTruncated?.(isNow);
          last.current = isNow;
        },
      );
    },
  });
  return ref;
}
