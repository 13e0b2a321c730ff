import { isInField } from "./pageFocus.ts";

/** Gets what was typed meanwhile. */
type SearchField = (typed: string) => void;

let field: SearchField | undefined;
let waiting: { typed: string; end: () => void } | undefined;

/** Keeps what is typed until the search field is on view. Returns what ends that. */
export function keepFirstLetters(): () => void {
  if (waiting) return waiting.end;
  const listening = new AbortController();
  const { signal } = listening;
  const request = {
    typed: "",
    end() {
      listening.abort();
      if (waiting === request) waiting = undefined;
    },
  };
  waiting = request;
  function handleKey(event: KeyboardEvent) {
    const { key, ctrlKey, metaKey, altKey } = event;
    if (key === "Escape" || key === "Tab" || isInField()) return request.end();
    if (ctrlKey || metaKey || altKey) return;
    if (key === "Backspace") request.typed = request.typed.slice(0, -1);
    else if (key.length === 1) request.typed += key;
    else return;
    event.preventDefault();
    event.stopPropagation();
  }
  window.addEventListener("keydown", handleKey, { capture: true, signal });
  window.addEventListener("pointerdown", request.end, { capture: true, signal });
  return request.end;
}

/** Leads the keyboard to the search field as soon as that is on view. */
export function askForSearchField(): void {
  if (field) field("");
  else {
    // The key was pressed in a field of the page that is being left.
    if (isInField() && document.activeElement instanceof HTMLElement) document.activeElement.blur();
    waiting?.end();
    // Its page may take a while to come.
    keepFirstLetters();
  }
}

/** For the search field that is on view. Returns what ends that. */
export function provideSearchField(next: SearchField): () => void {
  field = next;
  if (waiting) {
    const { typed, end } = waiting;
    end();
    next(typed);
  }
  return () => {
    if (field === next) field = undefined;
  };
}
