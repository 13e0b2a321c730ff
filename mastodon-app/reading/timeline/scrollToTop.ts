import { untilGesture } from "./untilGesture.ts";

/** So long a slow device may be on its way. */
const ON_THE_WAY_MS = 3000;

/** Browsers keep in view what they pass: what joins the list just as the reader arrives would stay above them. */
export function scrollToTop(column: HTMLElement | null): void {
  if (!column) return;
  column.style.overflowAnchor = "none";
  // Whoever reads on keeps their place.
  untilGesture(() => {
    column.style.overflowAnchor = "";
  }, ON_THE_WAY_MS);
  column.scrollTo({ top: 0, behavior: "smooth" });
}
