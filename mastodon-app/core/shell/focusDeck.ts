const DELAY_MS = 100;

/** A minimised composer is a sheet too, but not one that is in the way. */
function findOpenSheet(): Element | undefined {
  const sheets = document.querySelectorAll("#modal-container > :not([inert])");
  return [...sheets].at(-1);
}

const focus = (element: Element | null | undefined) => {
  if (element instanceof HTMLElement) element.focus({ preventScroll: true });
};

function findColumn(columns: Element): Element | undefined {
  const all = [...columns.querySelectorAll(".deck-container")];
  return (
    all.find((column) => column.classList.contains("focus")) ??
    all.find((column) => column.getBoundingClientRect().left >= 0) ??
    all[0]
  );
}

function findReadPlace(): Element | null | undefined {
  const columns = document.getElementById("columns");
  if (columns) return findColumn(columns);
  const sheet = findOpenSheet();
  // Somebody may be typing in it already.
  if (sheet?.contains(document.activeElement)) return null;
  if (sheet) return sheet.querySelector('[tabindex="-1"]') ?? sheet;
  if (document.querySelector(".deck-backdrop")) return null;
  const page = [...document.querySelectorAll<HTMLElement>(".deck-container")].at(-1);
  return page?.tabIndex === -1 ? page : null;
}

/** Gives the keyboard back to what is being read. The function it returns cancels that. */
export function focusDeck(): () => void {
  const timer = setTimeout(() => focus(findReadPlace()), DELAY_MS);
  return () => clearTimeout(timer);
}
