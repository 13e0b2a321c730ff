import type { ComponentChildren } from "preact";
import { useEffect, useLayoutEffect, useRef, useState } from "preact/hooks";
import { TOP_INSET, watchView } from "./watchView.ts";
import "./LazyShazam.css";

const revealed = new Set<string>();

export interface LazyShazamProps {
  id?: string;
  children?: ComponentChildren;
}

/** Unfolds its content once, when the reader gets there. What comes above the window stays folded, so nothing jumps. */
export function LazyShazam({ id, children }: LazyShazamProps) {
  const container = useRef<HTMLDivElement>(null);
  const [isPlain, setIsPlain] = useState(() => id !== undefined && revealed.has(id));

  useLayoutEffect(() => {
    const element = container.current;
    if (!element) return;
    const { top, bottom } = element.getBoundingClientRect();
    if (bottom <= TOP_INSET) return;
    if (top < window.innerHeight) element.hidden = false;
    else setIsPlain(true);
    if (id !== undefined) revealed.add(id);
  }, [id]);

  useEffect(() => {
    const element = container.current;
    if (isPlain || !element?.firstElementChild) return;
    const reveal = (isInView: boolean) => {
      if (!isInView) return;
      element.hidden = false;
      if (id !== undefined) revealed.add(id);
    };
    return watchView(element.firstElementChild, reveal, { trackVisibility: true, delay: 1000 });
  }, [id, isPlain]);

  if (isPlain) return <>{children}</>;
  return (
    <div ref={container} class="shazam-container no-animation" hidden>
      <div class="shazam-container-inner">{children}</div>
    </div>
  );
}
