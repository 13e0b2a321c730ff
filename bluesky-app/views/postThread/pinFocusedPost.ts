import { letGoOfPlace } from "../../core/page/heldPlace.ts";
import { pinScrollPosition } from "../../core/utils.ts";
import { type UserScroll, watchUserScroll } from "../shared/userScroll.ts";

/** How far the page has to scroll until the focused post stands right under the header. */
function getPinOffset(largePost: HTMLElement, header: HTMLElement): number {
  return largePost.getBoundingClientRect().top - header.offsetHeight;
}

/** A short thread is stretched, so that the page can scroll far enough. */
function ensureScrollRunway(root: HTMLElement, pinOffset: number): void {
  const section = root.querySelector<HTMLElement>(".post-thread-main-section");
  if (!section) return;
  const { innerHeight } = window;
  const wantedHeight = window.scrollY + pinOffset + innerHeight;
  section.style.minHeight = "";
  const ownHeight = section.offsetHeight;
  // A document is never lower than the window. Only one that certainly scrolls tells how high its content is.
  section.style.minHeight = `${ownHeight + innerHeight}px`;
  const shortfall = wantedHeight - (document.documentElement.scrollHeight - innerHeight);
  section.style.minHeight = shortfall > -1 ? `${Math.ceil(ownHeight + shortfall) + 1}px` : "";
}

/**
 * Holds the focused post right under the header, its parents above it out of sight, while pictures still arrive.
 * Null when there is no such post yet; else what ends the holding.
 */
function scrollToLargePost(root: HTMLElement): (() => void) | null {
  const largePost = root.querySelector<HTMLElement>(".large-post");
  const header = root.querySelector<HTMLElement>(".header");
  if (!largePost || !header) return null;
  ensureScrollRunway(root, getPinOffset(largePost, header));
  const targetY = () => {
    const offset = getPinOffset(largePost, header);
    // Not before: a slow phone may need long to lay out what has joined above.
    letGoOfPlace();
    return window.scrollY + offset;
  };
  return pinScrollPosition({ targetY });
}

/** Leads the reader to the focused post, and lets go of it as soon as they move themselves. */
export class FocusedPostPin {
  readonly #root: HTMLElement;
  readonly #userScroll: UserScroll;
  #hasScrolledToLargePost = false;
  #stopPinning: (() => void) | null = null;

  constructor(root: HTMLElement) {
    this.#root = root;
    this.#userScroll = watchUserScroll(root);
  }

  pin(): void {
    this.#stopPinning?.();
    this.#stopPinning = scrollToLargePost(this.#root);
  }

  /** Once in the life of the page: when the whole thread has first been drawn. */
  pinFirst(): void {
    if (this.#hasScrolledToLargePost || !this.#root.querySelector(".large-post")) return;
    this.#hasScrolledToLargePost = true;
    if (!this.#userScroll.userHasScrolled) this.pin();
  }

  /** While more is drawn above it. */
  keepPinned(): void {
    if (this.#stopPinning && !this.#userScroll.userHasScrolled) this.pin();
  }

  /** For readers who come back to another place of the page. */
  letGo(): void {
    this.#stopPinning?.();
    this.#stopPinning = null;
  }
}
