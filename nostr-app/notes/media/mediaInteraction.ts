let isPressed = false;

/**
 * Call at each press on the controls of a player. A slider that is let go beside its player ends in a click on the card
 * around it, which must not open.
 */
export function notifyMediaInteraction(): void {
  if (isPressed) return;
  isPressed = true;
  // In the capture phase nothing can keep the next press from being heard.
  const forget = () => {
    isPressed = false;
  };
  setTimeout(() => window.addEventListener("pointerdown", forget, { capture: true, once: true }));
}

/** Whether the click that arrives now began on a player. */
export const beganOnMedia = (): boolean => isPressed;
