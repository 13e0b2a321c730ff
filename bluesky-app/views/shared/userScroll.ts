import { bindToPage, onPageShow } from "../../core/router.ts";

const SCROLL_GESTURES = ["touchmove", "wheel", "keydown"];

export interface UserScroll {
  /** Since the page was shown. From then on it must not move by itself. */
  readonly userHasScrolled: boolean;
}

export function watchUserScroll(root: HTMLElement): UserScroll {
  const scroll = { userHasScrolled: false };
  onPageShow(root, () => {
    scroll.userHasScrolled = false;
  });
  for (const gesture of SCROLL_GESTURES) {
    bindToPage(root, window, gesture, ({ target }: Event) => {
      // Whoever types in a dialog has not moved in the page behind it.
      if (!(target instanceof Element && target.closest("dialog"))) scroll.userHasScrolled = true;
    });
  }
  return scroll;
}
