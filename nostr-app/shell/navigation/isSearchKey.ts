import { isInField } from "../../ui/navigation/pageFocus.ts";

type Key = Pick<KeyboardEvent, "key" | "code" | "ctrlKey" | "metaKey">;

/** On a Mac these keys delete to the end of the line. */
const isForText = ({ ctrlKey }: Key): boolean =>
  ctrlKey && isInField() && navigator.platform.startsWith("Mac");

/** Russian, Greek, Hebrew or Persian keyboards write another letter with the key of the "k". */
const isLetterK = ({ key, code }: Key): boolean =>
  key.toLowerCase() === "k" || (code === "KeyK" && !/^\p{Script=Latin}$/u.test(key));

/** Control or Command and "k" */
export const isSearchKey = (event: Key): boolean =>
  isLetterK(event) && (event.ctrlKey || event.metaKey) && !isForText(event);
