const DELAY_MS = 100;

/** A minimised composer is a sheet too, but not one that is in the way. */
function findOpenSheet(): Element | undefined {
  const sheets = document.querySelectorAll("#modal-container > :not([inert])");
  return [...sheets].at(-1);
}

function findColumn(columns: Element): Element | undefined {
  const all = [...columns.querySelectorAll(".deck-container")];
  return (
    all.find((column) => column.classList.contains("focus")) ??
    all.find((column) => column.getBoundingClientRect().left >= 0) ??
    all[0]
  );
}

function findReadPlace(): Element | null | undefined {
  const sheet = findOpenSheet();
  // Somebody may be typing in it already.
  if (sheet?.contains(document.activeElement)) return null;
  if (sheet) return sheet.querySelector('[tabindex="-1"]') ?? sheet;
  // An opened post takes the keyboard by itself; it gets it back when nothing has it.
  const openedPost = document.querySelector(".deck-backdrop");
  if (openedPost) {
    return document.activeElement === document.body ? openedPost.querySelector(".deck-container") : null;
  }
  // Pages lie over the desk of columns, and stand behind it in the document.
  const page = [...document.querySelectorAll<HTMLElement>(".deck-container")].at(-1);
  const columns = page?.closest("#columns");
  if (columns) return findColumn(columns);
  return page?.tabIndex === -1 ? page : null;
}

function focusReadPlace(): void {
  const place = findReadPlace();
  // Whoever is faster has chosen something in it already.
  if (place instanceof HTMLElement && !place.contains(document.activeElement))
    place.focus({ preventScroll: true });
}

/** Gives the keyboard back to what is being read. The function it returns cancels that. */
export function focusDeck(): () => void {
  // While nothing has the focus, no list would hear its keys.
  if (document.activeElement === document.body) focusReadPlace();
  const timer = setTimeout(focusReadPlace, DELAY_MS);
  return () => clearTimeout(timer);
}
