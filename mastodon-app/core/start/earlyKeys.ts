const FIELDS = "input, textarea, select, [contenteditable]";

const held: KeyboardEvent[] = [];

function hold(event: KeyboardEvent): void {
  const isTyped = event.target instanceof Element && event.target.closest(FIELDS);
  if (!event.defaultPrevented && !isTyped) held.push(event);
}

/** Keeps what is pressed while the code that answers to the keys of the page is still on its way. */
export function holdEarlyKeys(): void {
  document.addEventListener("keydown", hold);
}

/** Presses these keys again, for those who can answer by now. */
export function releaseEarlyKeys(): void {
  document.removeEventListener("keydown", hold);
  for (const event of held.splice(0)) document.body.dispatchEvent(new KeyboardEvent(event.type, event));
}
