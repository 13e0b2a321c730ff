import { measureTogether } from "../util/measureTogether.ts";

/** A custom emoji, as servers list them with posts and accounts. */
export interface EmojiPicture {
  shortcode: string;
  url: string;
  /** A still picture for reduced motion */
  staticUrl?: string | null;
}

export const EMOJI_CLASS = "shortcode-emoji emoji";

export const REDUCED_MOTION = "(prefers-reduced-motion: reduce)";

/** Whether a picture has more to show than its place in the text lets it. */
export function isLargerThanShown({ naturalWidth, naturalHeight, width, height }: HTMLImageElement): boolean {
  return naturalWidth > 2 * width || naturalHeight > 2 * height;
}

// Listeners of the page: emoji come as text and as copies, which carry no listeners of their own.
document.addEventListener(
  "error",
  ({ target }) => {
    if (target instanceof HTMLImageElement && target.classList.contains("shortcode-emoji")) {
      target.dataset.isLost = "";
    }
  },
  true,
);
document.addEventListener(
  "load",
  ({ target }) => {
    if (!(target instanceof HTMLImageElement) || !target.classList.contains("shortcode-emoji")) return;
    measureTogether(
      () => isLargerThanShown(target),
      (isLarger) => {
        target.dataset.isLarger = String(isLarger);
      },
    );
  },
  true,
);
