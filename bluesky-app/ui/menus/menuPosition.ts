export interface MenuPosition {
  x: number;
  y: number;
}

/** Where a menu belongs: at the pointer or, after a press of a key, below the button. Read it before any wait. */
export function getMenuPosition(event: Event): MenuPosition {
  if (event instanceof MouseEvent && (event.clientX !== 0 || event.clientY !== 0)) {
    return { x: event.clientX, y: event.clientY };
  }
  const button = event.currentTarget instanceof Element ? event.currentTarget : null;
  const rect = button?.getBoundingClientRect();
  return rect ? { x: rect.left + rect.width / 2, y: rect.bottom } : { x: 0, y: 0 };
}

/** What opened a menu that comes after a wait. */
export interface PressedButton {
  position: MenuPosition;
  button: Element | null;
}

export function readPress(event: Event): PressedButton {
  const { currentTarget } = event;
  return {
    position: getMenuPosition(event),
    button: currentTarget instanceof Element ? currentTarget : null,
  };
}
