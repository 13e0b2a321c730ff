import { ClickSuppressor } from "./clickSuppressor.ts";

export interface ReorderOptions {
  itemSelector: string;
  handleSelector: string;
  /** Receives the items in their new order; the owner draws the list in it. */
  onReorder: (items: HTMLElement[]) => void;
}

interface Drag {
  item: HTMLElement;
  handle: HTMLElement;
  pointerId: number;
  startY: number;
  items: HTMLElement[];
  rects: DOMRect[];
  fromIndex: number;
  toIndex: number;
}

const enabled = new WeakMap<HTMLElement, { cleanup: () => void }>();
const middleOf = (rect: DOMRect | undefined) => (rect ? rect.top + rect.height / 2 : 0);

/** The place that the dragged item would take with its middle at `probeY`. */
function findTargetIndex({ rects, fromIndex }: Drag, probeY: number): number {
  let target = fromIndex;
  rects.forEach((rect, index) => {
    if (index < fromIndex && probeY < middleOf(rect)) target = Math.min(target, index);
    if (index > fromIndex && probeY > middleOf(rect)) target = Math.max(target, index);
  });
  return target;
}

/** Lets the items of a list be dragged to another place by their handles. */
export function enableReorder(
  container: HTMLElement,
  { itemSelector, handleSelector, onReorder }: ReorderOptions,
): { cleanup: () => void } {
  enabled.get(container)?.cleanup();
  const suppressor = new ClickSuppressor();
  let drag: Drag | null = null;

  const finish = (isCommitted: boolean) => {
    if (!drag) return;
    const { item, handle, pointerId, items, fromIndex, toIndex } = drag;
    drag = null;
    if (handle.hasPointerCapture(pointerId)) handle.releasePointerCapture(pointerId);
    for (const each of items) {
      each.style.transform = "";
      each.classList.remove("is-shifting", "is-dragging");
    }
    if (!isCommitted || fromIndex === toIndex) return;
    const reordered = items.filter((each) => each !== item);
    reordered.splice(toIndex, 0, item);
    suppressor.arm();
    onReorder(reordered);
  };

  const onPointerDown = (event: PointerEvent) => {
    if (event.button !== 0 || drag || !(event.target instanceof Element)) return;
    const handle = event.target.closest<HTMLElement>(handleSelector);
    if (!handle || !container.contains(handle)) return;
    const item = handle.closest<HTMLElement>(itemSelector);
    if (!item || item.parentElement !== container) return;
    const items = [...container.children].filter(
      (child): child is HTMLElement => child instanceof HTMLElement && child.matches(itemSelector),
    );
    const fromIndex = items.indexOf(item);
    drag = {
      item,
      handle,
      pointerId: event.pointerId,
      startY: event.clientY,
      items,
      rects: items.map((each) => each.getBoundingClientRect()),
      fromIndex,
      toIndex: fromIndex,
    };
    handle.setPointerCapture(event.pointerId);
    for (const each of items) each.classList.add(each === item ? "is-dragging" : "is-shifting");
    event.preventDefault();
  };
  const onPointerMove = (event: PointerEvent) => {
    if (!drag || event.pointerId !== drag.pointerId) return;
    const { item, items, rects, fromIndex } = drag;
    const deltaY = event.clientY - drag.startY;
    const toIndex = findTargetIndex(drag, middleOf(rects[fromIndex]) + deltaY);
    drag.toIndex = toIndex;
    const height = rects[fromIndex]?.height ?? 0;
    items.forEach((each, index) => {
      if (each === item) each.style.transform = `translateY(${deltaY}px)`;
      else if (index > fromIndex && index <= toIndex) each.style.transform = `translateY(${-height}px)`;
      else if (index < fromIndex && index >= toIndex) each.style.transform = `translateY(${height}px)`;
      else each.style.transform = "";
    });
  };
  const onPointerUp = (event: PointerEvent) => {
    if (event.pointerId === drag?.pointerId) finish(true);
  };
  const onPointerCancel = (event: PointerEvent) => {
    if (event.pointerId === drag?.pointerId) finish(false);
  };

  container.addEventListener("pointerdown", onPointerDown);
  container.addEventListener("pointermove", onPointerMove);
  container.addEventListener("pointerup", onPointerUp);
  container.addEventListener("pointercancel", onPointerCancel);
  const cleanup = () => {
    finish(false);
    container.removeEventListener("pointerdown", onPointerDown);
    container.removeEventListener("pointermove", onPointerMove);
    container.removeEventListener("pointerup", onPointerUp);
    container.removeEventListener("pointercancel", onPointerCancel);
    suppressor.disarm();
    enabled.delete(container);
  };
  const handle = { cleanup };
  enabled.set(container, handle);
  return handle;
}
