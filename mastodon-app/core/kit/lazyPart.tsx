import type { ComponentChildren, ComponentType } from "preact";
import { useEffect, useState } from "preact/hooks";
import { lazyCode } from "../util/lazyCode.ts";
import { listenOnline } from "../util/listenOnline.ts";

/**
 * A component that the first posts don't need: its code comes after them, or when it is first shown. Until then its
 * outline stands in its place, or nothing.
 */
export function lazyPart<Props extends object>(
  fetchPart: () => Promise<ComponentType<Props>>,
  drawOutline?: (props: Props) => ComponentChildren,
) {
  const part = lazyCode(fetchPart);

  function LazyPart(props: Props) {
    const [, redraw] = useState(false);
    const { code: Part } = part;
    useEffect(() => {
      // Not what has come by now: that isn't drawn yet.
      if (Part) return;
      let isWanted = true;
      const load = () =>
        void part.load().then(
          () => isWanted && redraw(true),
          (error: unknown) => console.error("[main]", error),
        );
      load();
      // What could not be fetched comes when the network is back.
      const stopListening = listenOnline(load);
      return () => {
        isWanted = false;
        stopListening();
      };
    }, []);
    return Part ? <Part {...props} /> : <>{drawOutline?.(props)}</>;
  }
  return Object.assign(LazyPart, { preload: part.load });
}
