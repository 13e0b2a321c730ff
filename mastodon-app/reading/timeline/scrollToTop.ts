import { untilGesture } from "./untilGesture.ts";

const onTheWay = new WeakSet<HTMLElement>();

/** Whether the column is on its way to the top, or its reader waits there for what is new. */
export const isGoingToTop = (column: HTMLElement): boolean => onTheWay.has(column);

/** So long a slow device may be on its way. */
const ON_THE_WAY_MS = 3000;

/** Browsers keep in view what they pass: what joins the list just as the reader arrives would stay above them. */
export function scrollToTop(column: HTMLElement | null): void {
  if (!column) return;
  onTheWay.add(column);
  column.style.overflowAnchor = "none";
  // Whoever reads on keeps their place.
  untilGesture(() => {
    onTheWay.delete(column);
    column.style.overflowAnchor = "";
  }, ON_THE_WAY_MS);
  column.scrollTo({ top: 0, behavior: "smooth" });
}
