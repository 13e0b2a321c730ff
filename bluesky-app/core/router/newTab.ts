const MIDDLE_BUTTON = 1;
let isRedispatchBound = false;

/** Whether the input that is being handled right now asks for a new tab, as it would on a link. */
export function shouldOpenInNewTab(): boolean {
  const { event } = window;
  if (event instanceof MouseEvent) {
    return event.metaKey || event.ctrlKey || event.shiftKey || event.button === MIDDLE_BUTTON;
  }
  return (
    event instanceof KeyboardEvent &&
    event.key === "Enter" &&
    (event.metaKey || event.ctrlKey || event.shiftKey)
  );
}

export function openInNewTab(path: string): void {
  window.open(path, "_blank", "noopener");
}

/** A middle click is no click to the platform; blocks that act as links get one, and so open a new tab. */
export function bindMiddleClickRedispatch(): void {
  if (isRedispatchBound) return;
  isRedispatchBound = true;
  document.addEventListener("auxclick", (event) => {
    const { target } = event;
    if (event.button !== MIDDLE_BUTTON || event.defaultPrevented || !(target instanceof Element)) return;
    if (target.closest("a[href]")) return;
    target.dispatchEvent(
      new MouseEvent("click", { bubbles: true, cancelable: true, composed: true, button: MIDDLE_BUTTON }),
    );
  });
}
