import type { RefObject } from "preact";
import { isTyping } from "../../core/kit/isTyping.ts";
import { useKeys } from "../../core/kit/useKeys.ts";
import { findNeighbour, focusItem } from "../timeline/ItemNavigation.tsx";

const POSTS = ".status-link, .status-focus";

interface ThreadKeys {
  isMediaOpen: boolean;
  close: () => void;
  /** While old versions of the post are shown */
  exitHistory: (() => void) | undefined;
}

const PAUSE_MS = 1000;
/** What these do to a post can be seen by others, or isn't noticed. */
const TELLING = /^[bdflq]$/i;

/**
 * The post, or the code that answers to its "r", is still on its way. Whoever types on writes an answer, and no letter of
 * that may like or boost what has come meanwhile.
 */
function ignoreAnswer(): void {
  let typedAt = performance.now();
  function ignore(event: KeyboardEvent) {
    const now = performance.now();
    // Whoever presses "r" again gets the composer, and Escape gives the answer up.
    const isOver = now - typedAt > PAUSE_MS || /^(r|Escape)$/i.test(event.key);
    typedAt = now;
    if (isOver) removeEventListener("keydown", ignore, { capture: true });
    else if (TELLING.test(event.key) && !isTyping(event)) event.stopPropagation();
  }
  addEventListener("keydown", ignore, { capture: true });
}

const getFocusedPost = () => document.activeElement?.closest<HTMLElement>(POSTS);

/** The block of replies right below a post, when it is one that opens and closes */
const findReplies = (post: HTMLElement | null | undefined) => {
  const next = post?.nextElementSibling;
  return next instanceof HTMLDetailsElement ? next : undefined;
};

/** Walks through a thread by j and k; x opens the replies to a post, o its pictures, Escape leads back. */
export function useThreadKeys(
  deck: RefObject<HTMLElement>,
  { isMediaOpen, close, exitHistory }: ThreadKeys,
): void {
  function step(direction: 1 | -1) {
    if (!deck.current) return;
    const posts = [...deck.current.querySelectorAll<HTMLElement>(POSTS)];
    const shown = posts.filter((post) => post.checkVisibility());
    focusItem(findNeighbour(deck.current, shown, direction), "nearest");
  }

  useKeys(
    {
      Escape: (event) => {
        if (!event.defaultPrevented && !isMediaOpen) (exitHistory ?? close)();
      },
      Backspace: close,
      r: (event) => {
        if (!event.defaultPrevented) ignoreAnswer();
      },
      j: () => step(1),
      k: () => step(-1),
      x() {
        const replies = findReplies(getFocusedPost());
        if (replies) replies.open = !replies.open;
      },
      o() {
        const media = [...(getFocusedPost()?.querySelectorAll<HTMLElement>("a.media") ?? [])];
        media.find((link) => !link.closest(".status-card, .card"))?.click();
      },
    },
    { isShiftFree: false },
  );
}
