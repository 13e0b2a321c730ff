import type { ComponentChildren, ComponentType } from "preact";
import { useEffect, useState } from "preact/hooks";
import { afterFirstPosts } from "../util/firstPosts.ts";
import { lazyCode } from "../util/lazyCode.ts";

/**
 * A component that the first posts don't need: its code comes after them. Until then its outline stands in its place, or
 * nothing.
 */
export function lazyPart<Props extends object>(
  fetchPart: () => Promise<ComponentType<Props>>,
  drawOutline?: (props: Props) => ComponentChildren,
) {
  const part = lazyCode(fetchPart);

  function LazyPart(props: Props) {
    const [, redraw] = useState(false);
    useEffect(() => {
      if (part.code) return;
      let isWanted = true;
      void afterFirstPosts()
        .then(part.load)
        .then(
          () => isWanted && redraw(true),
          (error: unknown) => console.error("[main]", error),
        );
      return () => {
        isWanted = false;
      };
    }, []);
    return part.code ? <part.code {...props} /> : <>{drawOutline?.(props)}</>;
  }
  return Object.assign(LazyPart, { preload: part.load });
}
