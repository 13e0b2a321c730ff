import { pinScrollPosition } from "../../utils.ts";

/** How far the page has to scroll until the focused post stands right under the header. */
function getPinOffset(largePost: HTMLElement, header: HTMLElement): number {
  return largePost.getBoundingClientRect().top - header.offsetHeight;
}

/** A short thread is stretched, so that the page can scroll far enough. */
function ensureScrollRunway(root: HTMLElement, pinOffset: number): void {
  const section = root.querySelector<HTMLElement>(".post-thread-main-section");
  if (!section) return;
  section.style.minHeight = "";
  const target = window.scrollY + pinOffset;
  const shortfall = target + window.innerHeight - document.documentElement.scrollHeight;
  if (shortfall > -1) section.style.minHeight = `${Math.ceil(section.offsetHeight + shortfall) + 1}px`;
}

/**
 * Holds the focused post right under the header, its parents above it out of sight, while pictures still arrive.
 * Null when there is no such post yet; else what ends the holding.
 */
export function pinFocusedPost(root: HTMLElement): (() => void) | null {
  const largePost = root.querySelector<HTMLElement>(".large-post");
  const header = root.querySelector<HTMLElement>(".header");
  if (!largePost || !header) return null;
  ensureScrollRunway(root, getPinOffset(largePost, header));
  return pinScrollPosition({ targetY: () => window.scrollY + getPinOffset(largePost, header) });
}
