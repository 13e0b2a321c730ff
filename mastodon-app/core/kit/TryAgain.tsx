import type { ComponentChildren } from "preact";
import { useLayoutEffect, useRef } from "preact/hooks";
import { t } from "../i18n/t.ts";
import { listenOnline } from "../util/listenOnline.ts";

export interface TryAgainProps {
  onRetry: (event?: MouseEvent) => void;
  class?: string;
  /** In place of "Try again" */
  children?: ComponentChildren;
}

/** Stands beside what could not be loaded. It asks again when it is pressed, and by itself when the network is back. */
export function TryAgain({ onRetry, class: className = "btn", children }: TryAgainProps) {
  const newest = useRef(onRetry);
  newest.current = onRetry;

  // At once: the network may return in the moment in which this is drawn.
  useLayoutEffect(() => listenOnline(() => newest.current()), []);

  return (
    <button type="button" class={className} onClick={(event) => onRetry(event)}>
      {children || t("Try again")}
    </button>
  );
}
