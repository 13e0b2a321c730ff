import type { ComponentType } from "preact";
import { useEffect, useState } from "preact/hooks";
import { afterFirstPosts } from "../util/firstPosts.ts";

/**
 * A component that the first posts don't need: its code comes after them, or when it is first shown. Until then nothing
 * stands in its place.
 */
export function lazyPart<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  let Loaded: ComponentType<Props> | undefined;
  let loading: Promise<void> | undefined;

  function preload(): Promise<void> {
    loading ??= load().then(
      (component) => {
        Loaded = component;
      },
      (error: unknown) => {
        loading = undefined;
        throw error;
      },
    );
    return loading;
  }
  // What can't be fetched now is fetched when it is shown.
  void afterFirstPosts()
    .then(preload)
    .catch(() => {});

  function LazyPart(props: Props) {
    const [, redraw] = useState(false);
    useEffect(() => {
      if (Loaded) return;
      let isWanted = true;
      preload().then(
        () => isWanted && redraw(true),
        (error: unknown) => console.error("[main]", error),
      );
      return () => {
        isWanted = false;
      };
    }, []);
    return Loaded ? <Loaded {...props} /> : null;
  }
  return Object.assign(LazyPart, { preload });
}
