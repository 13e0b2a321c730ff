import { onPageHide, onPageShow } from "../../core/router.ts";

export interface PagePresence {
  /** False from the moment the reader goes on to another page; a page that is still being built counts as present. */
  readonly isPresent: boolean;
}

/** Whether an answer that comes late may still open a dialog or lead somewhere else. */
export function watchPresence(root: HTMLElement): PagePresence {
  const presence = { isPresent: true };
  onPageShow(root, () => {
    presence.isPresent = true;
  });
  onPageHide(root, () => {
    presence.isPresent = false;
  });
  return presence;
}
