import { attempt } from "../../core/util/attempt.ts";
import { opensElsewhere } from "../../core/util/opensElsewhere.ts";

/** Where a picture opens beside its thread. */
export const WIDE = "(min-width: calc(40em + 350px))";

/** A preview into which its picture has shrunk before lets it grow again, on its way to the route. */
export function growFromPreview(event: MouseEvent, route: string): void {
  const { currentTarget: box } = event;
  if (opensElsewhere(event) || !(box instanceof Element)) return;
  if (matchMedia(WIDE).matches && box.closest(".status-deck")) return;
  const preview = box.querySelector<HTMLElement>("[data-view-transitioned]");
  if (!preview || !("startViewTransition" in document)) return;
  event.preventDefault();
  const open = () => {
    preview.style.viewTransitionName = "";
    location.hash = route;
  };
  preview.style.viewTransitionName = preview.dataset.viewTransitionName ?? "";
  // Another movement may take its place; the picture opens all the same.
  const movement = attempt(() => document.startViewTransition(open));
  if (movement) movement.ready.catch(() => {});
  else open();
}
