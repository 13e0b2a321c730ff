/** With two fingers. One finger then moves about in the page, and means nothing else. */
export const isPageEnlarged = (): boolean => (window.visualViewport?.scale ?? 1) > 1;

/** At least a part of it can be seen. */
export function isElementInViewport(element: Element): boolean {
  const { top, bottom, left, right } = element.getBoundingClientRect();
  return top < window.innerHeight && bottom > 0 && left < window.innerWidth && right > 0;
}

/** Not on a hidden page, where nothing has a size. */
export function isElementFullyInViewport(element: Element): boolean {
  const { top, bottom, left, right, width, height } = element.getBoundingClientRect();
  if (width === 0 || height === 0) return false;
  return top >= 0 && left >= 0 && bottom <= window.innerHeight && right <= window.innerWidth;
}

const CONTROLS = 'button, a, input, textarea, select, [role="button"]';

/**
 * Whether a press on a card was meant for something in it: a control, a card of its own (`data-clickable-card`), or a
 * dialog that was opened from it and stands elsewhere in the page. The card then does nothing itself.
 */
export function isClickOnInteractiveElement(click: {
  target: EventTarget | null;
  currentTarget: EventTarget | null;
}): boolean {
  const { target, currentTarget: card } = click;
  if (!(target instanceof Node) || !(card instanceof Node) || !card.contains(target)) return true;
  if (!(target instanceof Element)) return false;
  const control = target.closest(CONTROLS);
  const innerCard = target.closest("[data-clickable-card]");
  return (control !== null && control !== card) || (innerCard !== null && innerCard !== card);
}
