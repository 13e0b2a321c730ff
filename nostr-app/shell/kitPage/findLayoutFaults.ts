interface LayoutQuestion {
  /** What must hold all that is inside it. */
  cards: string;
  /** Boxes whose children must lie beside or below each other. */
  groups: string;
}

/**
 * Finds what sticks out of its card at the sides, unless something around it scrolls or cuts it off, and neighbours of
 * which one covers the other. Tests also send this function into a page, so everything that it needs is inside it.
 */
export function findLayoutFaults({ cards, groups }: LayoutQuestion): string[] {
  const TOLERANCE_PX = 1;

  const describe = (element: Element) =>
    `${element.localName}.${element.getAttribute("class")} "${element.textContent?.trim().slice(0, 30)}"`;

  function isHeld(element: Element, card: Element): boolean {
    const parent = element.parentElement;
    if (!parent || parent === card) return false;
    return getComputedStyle(parent).overflowX !== "visible" || isHeld(parent, card);
  }

  function findOverflow(card: Element): string[] {
    const { left, right } = card.getBoundingClientRect();
    return [...card.querySelectorAll("*")]
      .filter((element) => {
        const box = element.getBoundingClientRect();
        const sticksOut = box.left < left - TOLERANCE_PX || box.right > right + TOLERANCE_PX;
        return box.width > 0 && sticksOut && !isHeld(element, card);
      })
      .map((element) => `${describe(element)} sticks out`);
  }

  /** Lines of text share their boxes, and what is placed by hand may lie on something. */
  function hasPlace(element: Element): boolean {
    const { position, display } = getComputedStyle(element);
    return !/absolute|fixed|sticky/.test(position) && !/^(inline|contents|none)$/.test(display);
  }

  function findOverlaps(group: Element): string[] {
    const boxes = [...group.children]
      .filter(hasPlace)
      .map((child) => ({ child, box: child.getBoundingClientRect() }));
    return boxes.flatMap(({ child, box }, place) =>
      boxes.slice(place + 1).flatMap(({ child: other, box: next }) => {
        const isApart =
          box.right <= next.left + TOLERANCE_PX ||
          next.right <= box.left + TOLERANCE_PX ||
          box.bottom <= next.top + TOLERANCE_PX ||
          next.bottom <= box.top + TOLERANCE_PX;
        return isApart ? [] : [`${describe(child)} covers ${describe(other)}`];
      }),
    );
  }

  return [
    ...[...document.querySelectorAll(cards)].flatMap(findOverflow),
    ...[...document.querySelectorAll(groups)].flatMap(findOverlaps),
  ];
}
