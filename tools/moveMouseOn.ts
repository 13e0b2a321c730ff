/**
 * Playwright's mouse is at once where it presses. A page that has just begun would take it for one that has rested there since
 * before, and let what another site can have meant do nothing: this moves it on.
 */
export function moveMouseOn(): void {
  const moveOn = ({ isTrusted }: Event) =>
    isTrusted && window.dispatchEvent(new PointerEvent("pointermove", { clientX: -100 }));
  window.addEventListener("pointermove", moveOn, { capture: true });
}
