const FIELDS = "input, textarea, [contenteditable]";
/** After that nobody is in the middle of a sentence. */
const PAUSE_MS = 1000;

/** Also who goes on pressing keys that were meant for another page is none who agrees to what this one asks. */
export function untilNobodyTypes(): Promise<void> {
  return new Promise((resolve) => {
    let timer: ReturnType<typeof setTimeout>;
    function wait(): void {
      clearTimeout(timer);
      timer = setTimeout(end, PAUSE_MS);
    }
    function end(): void {
      window.removeEventListener("keydown", wait, true);
      resolve();
    }
    window.addEventListener("keydown", wait, true);
    wait();
  });
}

/**
 * For a question that comes some time after the press that has led to it: whoever writes something else by then would agree
 * with the next Enter.
 */
export async function confirmLate(question: string): Promise<boolean> {
  if (document.activeElement?.matches(FIELDS)) await untilNobodyTypes();
  return window.confirm(question);
}
