import debounce from "just-debounce-it";
import type { RefObject } from "preact";
import { useEffect, useMemo, useRef, useState } from "preact/hooks";

export interface Size {
  width: number;
  height: number;
}

export interface ResizeOptions {
  ref: RefObject<Element>;
  box?: ResizeObserverBoxOptions;
  /** Called 300 ms after the last change of a burst, in place of a redraw for each. */
  onResize?: (size: Size) => void;
}

const SETTLED_MS = 300;

type Listener = (size: Size) => void;

/** One observer for each way of measuring serves all elements: a timeline watches hundreds. */
function createObserver(box: ResizeObserverBoxOptions) {
  const listeners = new Map<Element, Listener>();
  const observer = new ResizeObserver((entries) => {
    for (const { target, borderBoxSize, contentBoxSize } of entries) {
      const [size] = box === "border-box" ? borderBoxSize : contentBoxSize;
      if (size) listeners.get(target)?.({ width: size.inlineSize, height: size.blockSize });
    }
  });
  return (element: Element, listener: Listener) => {
    listeners.set(element, listener);
    observer.observe(element, { box });
    return () => {
      listeners.delete(element);
      observer.unobserve(element);
    };
  };
}

const observers = new Map<ResizeObserverBoxOptions, ReturnType<typeof createObserver>>();

function observeSize(element: Element, box: ResizeObserverBoxOptions, listener: Listener): () => void {
  const observe = observers.get(box) ?? createObserver(box);
  observers.set(box, observe);
  return observe(element, listener);
}

/** The size of an element, as it changes. */
export function useResizeObserver({ ref, box = "content-box", onResize }: ResizeOptions): Partial<Size> {
  const [size, setSize] = useState<Partial<Size>>({});
  const newest = useRef(onResize);
  newest.current = onResize;
  const isReported = Boolean(onResize);
  const report = useMemo(() => debounce((settled: Size) => newest.current?.(settled), SETTLED_MS), []);

  useEffect(() => {
    if (!ref.current) return;
    const stop = observeSize(ref.current, box, isReported ? report : setSize);
    return () => {
      stop();
      report.cancel();
    };
  }, [ref, box, isReported, report]);

  return size;
}
