import type { RefObject } from "preact";
import { useEffect, useLayoutEffect, useRef } from "preact/hooks";
import { isTyping } from "../../core/kit/isTyping.ts";
import { useLocation } from "../../core/kit/links/router.tsx";
import { type PageLocation, states } from "../../core/state/states.ts";

const ITEMS = ".timeline-item, .timeline-item-alt";
const HEADER_HEIGHT = 44;

export function focusItem(item: HTMLElement | undefined, block: ScrollLogicalPosition = "start"): void {
  // Of a post that shows only pictures the link in it takes the focus.
  const target = item?.matches("a, [tabindex]") ? item : item?.querySelector("a");
  target?.focus({ preventScroll: true });
  item?.scrollIntoView({ block, inline: "center", behavior: "instant" });
}

/** What the keys have come to in each page: whoever closes a post has the page itself in focus, and reads on from there. */
const reached = new WeakMap<HTMLElement, HTMLElement>();

/** The item after or before the focused one, or else the first that is wholly in view. */
export function findNeighbour(
  container: HTMLElement,
  items: readonly HTMLElement[],
  step: 1 | -1,
): HTMLElement | undefined {
  const { activeElement } = document;
  const focused = (activeElement === container && reached.get(container)) || activeElement;
  const position = items.findIndex((item) => item === focused || item.contains(focused));
  const { top = 0, bottom = 0 } = items[position]?.getBoundingClientRect() ?? {};
  const isInView = position >= 0 && top < container.clientHeight && bottom > 0;
  const next = isInView
    ? items[position + step]
    : items.find((item) => {
        const box = item.getBoundingClientRect();
        return box.top >= HEADER_HEIGHT && box.left >= 0;
      });
  if (next) reached.set(container, next);
  return next;
}

/** Opens the first picture of a post, or the post, over the page that the list belongs to. */
function openMedia(item: HTMLElement, page: PageLocation): void {
  const media = [...item.querySelectorAll<HTMLAnchorElement>("a.media")].find(
    (link) => !link.closest(".status-card"),
  );
  if (!media) item.click();
  else if (!/media-only=/i.test(media.href)) media.click();
  else {
    setTimeout(() => {
      states.prevLocation = { ...page };
      location.assign(media.href.replace(/media-only=/i, "media="));
    }, 100);
  }
}

/** A post that joins others is drawn anew, and the browser then forgets that it had the focus. */
function useKeptFocus(ref: RefObject<HTMLElement>): void {
  const last = useRef<HTMLElement | null>(null);
  useEffect(() => {
    const note = () => {
      const focused = document.activeElement;
      last.current = ref.current?.contains(focused) ? (focused?.closest<HTMLElement>(ITEMS) ?? null) : null;
    };
    // Somebody may have been quicker than this code.
    note();
    document.addEventListener("focusin", note);
    return () => document.removeEventListener("focusin", note);
  }, []);
  useLayoutEffect(() => {
    const [container, lost] = [ref.current, last.current];
    if (!container || !lost || lost.isConnected || document.activeElement !== document.body) return;
    const address = lost.getAttribute("href");
    const items = [...container.querySelectorAll<HTMLElement>(ITEMS)];
    const same = items.find((item) => address && item.getAttribute("href") === address);
    (same ?? container).focus({ preventScroll: true });
  });
}

/** j, k, o and Enter walk through a list and open what has the focus. */
export function ItemNavigation({ listRef }: { listRef: RefObject<HTMLElement> }) {
  useKeptFocus(listRef);
  const page = useLocation();
  const newestPage = useRef(page);
  newestPage.current = page;
  useEffect(() => {
    const container = listRef.current;
    if (!container) return;
    function handle(event: KeyboardEvent) {
      const { key, shiftKey, metaKey, ctrlKey, altKey } = event;
      if (!container || event.defaultPrevented || isTyping(event)) return;
      const focused = document.activeElement?.closest<HTMLElement>(ITEMS);
      if (key === "Enter") {
        if (document.activeElement === focused) focused?.click();
        return;
      }
      if (metaKey || ctrlKey || altKey) return;
      const letter = key.toLowerCase();
      if (letter === "j" || letter === "k") {
        const items = [...container.querySelectorAll<HTMLElement>(ITEMS)].filter(
          (item) => item.offsetHeight > 0 && !(shiftKey && item.classList.contains("timeline-item-alt")),
        );
        const next = findNeighbour(container, items, letter === "j" ? 1 : -1);
        if (next) focusItem(next);
        else {
          const trigger = letter === "j" ? "next" : "prev";
          container
            .querySelector<HTMLElement>(`.timeline-pagination [data-pagination-trigger="${trigger}"]`)
            ?.click();
        }
      } else if (letter === "o" && !shiftKey && focused) openMedia(focused, newestPage.current);
    }
    container.addEventListener("keydown", handle);
    return () => container.removeEventListener("keydown", handle);
  }, []);
  return null;
}
