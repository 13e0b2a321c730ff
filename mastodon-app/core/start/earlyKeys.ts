import { isTyping } from "../kit/isTyping.ts";

const held: KeyboardEvent[] = [];

/** c, g and the letter after it, digits, "/", "?" and Alt: to all other keys the open page has answered itself. */
function isForLateCode({ key, code, altKey }: KeyboardEvent): boolean {
  const isAfterG = held.at(-1)?.key.toLowerCase() === "g";
  return altKey || code === "Slash" || /^[cg1-9/?]$/i.test(key) || (isAfterG && /^[hnspb]$/i.test(key));
}

function hold(event: KeyboardEvent): void {
  if (!event.defaultPrevented && !isTyping(event) && isForLateCode(event)) held.push(event);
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
