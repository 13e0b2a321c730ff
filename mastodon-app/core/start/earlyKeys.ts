import { isTyping } from "../kit/isTyping.ts";

const held: KeyboardEvent[] = [];
/** What is typed behind "/" is searched for, and asks nothing else of the page. */
let query = "";

const opensSearch = (event: KeyboardEvent | undefined) =>
  event?.key === "/" || (event?.code === "Slash" && !/[.?]/.test(event.key));

/** c, g and the letter after it, digits, "/", "?" and Alt: to all other keys the open page has answered itself. */
function isForLateCode({ key, code, altKey }: KeyboardEvent): boolean {
  const isAfterG = held.at(-1)?.key.toLowerCase() === "g";
  return altKey || code === "Slash" || /^[cg1-9/?]$/i.test(key) || (isAfterG && /^[hnspb]$/i.test(key));
}

function hold(event: KeyboardEvent): void {
  const { key, ctrlKey, metaKey, repeat } = event;
  if (event.defaultPrevented || isTyping(event)) return;
  if (!opensSearch(held.at(-1))) {
    if (isForLateCode(event)) held.push(event);
  } else if (key === "Backspace") query = query.slice(0, -1);
  else if (key.length === 1 && !ctrlKey && !metaKey && !repeat) query += key;
}

/** Keeps what is pressed while the code that answers to the keys of the page is still on its way. */
export function holdEarlyKeys(): void {
  document.addEventListener("keydown", hold);
}

/** Presses these keys again, for those who can answer by now. */
export function releaseEarlyKeys(): void {
  document.removeEventListener("keydown", hold);
  for (const event of held.splice(0)) document.body.dispatchEvent(new KeyboardEvent(event.type, event));
  const text = query;
  query = "";
  // The search field has the focus a moment later.
  if (text) setTimeout(() => document.execCommand("insertText", false, text));
}
