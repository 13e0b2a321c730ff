import { type ComponentChildren, createElement, type HTMLAttributes, toChildArray } from "preact";
import { useLayoutEffect, useRef } from "preact/hooks";
import { TOP_INSET, watchView } from "./watchView.ts";
import "./LazyRender.css";

export interface LazyRenderProps extends Omit<HTMLAttributes<HTMLElement>, "class"> {
  as?: string;
  class?: string;
  children?: ComponentChildren;
  /** What has children stays as it is above the window. */
  renderIfHasChildren?: boolean;
}

/** An element that may hide while it lies above the window, where its coming would move what is being read. */
export function LazyRender({
  as = "div",
  class: className,
  children,
  renderIfHasChildren = true,
  ...attributes
}: LazyRenderProps) {
  const ref = useRef<HTMLElement>(null);
  const hasChildren = toChildArray(children).some((child) => child !== "");

  useLayoutEffect(() => {
    const element = ref.current;
    if (!element || !hasChildren) return;
    // The first report comes after a few frames, in which the reader would see everything jump and return.
    if (!renderIfHasChildren && element.getBoundingClientRect().bottom <= TOP_INSET) {
      element.classList.add("hidden");
    }
    const stop = watchView(element, (isInView, { boundingClientRect }) => {
      if (isInView) element.classList.remove("hidden");
      else if (boundingClientRect.bottom > TOP_INSET) return;
      else if (renderIfHasChildren) stop();
      else element.classList.add("hidden");
    });
    return stop;
  }, [hasChildren, renderIfHasChildren]);

  return createElement(
    as,
    { ...attributes, ref, class: ["lazy-render", className].filter(Boolean).join(" ") },
    children,
  );
}
