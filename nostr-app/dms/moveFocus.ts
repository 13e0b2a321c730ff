import type { KeyboardEvent } from "react";

const STEPS: Readonly<Record<string, number>> = { ArrowUp: -1, ArrowDown: 1 };

/** With the arrow keys from one element to the next. Without the focus on any of them it begins at the last. */
export function moveFocus(event: KeyboardEvent, elements: Iterable<HTMLElement>): void {
  const step = STEPS[event.key];
  if (!step || event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return;
  const all = [...elements];
  const { activeElement } = document;
  const current = activeElement instanceof HTMLElement ? all.indexOf(activeElement) : -1;
  const next = current < 0 ? all.at(-1) : all[current + step];
  if (!next) return;
  event.preventDefault();
  next.focus();
}
