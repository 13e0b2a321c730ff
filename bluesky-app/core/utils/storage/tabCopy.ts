/** How the keys begin of what a tab must not lose. */
export const UNSENT = "unsent/";

/** This tab's name in its session storage and in each entry of its history. */
const NAME = "tab";
const COPY_PREFIX = "tab-copy/";
const MAX_AGE_MS = 28 * 24 * 60 * 60 * 1000;

export const getTabName = (): string | null => sessionStorage.getItem(NAME);

export function dropTabCopies(isOver: (copy: string) => boolean): void {
  for (const key of Object.keys(localStorage))
    if (key.startsWith(COPY_PREFIX) && isOver(localStorage.getItem(key) ?? "")) localStorage.removeItem(key);
}

/** For whatever has changed something unsent. */
export function copyTab(): void {
  const key = COPY_PREFIX + getTabName();
  const items = JSON.stringify(sessionStorage);
  if (items.includes(`"${UNSENT}`)) localStorage.setItem(key, `${Date.now()} ${items}`);
  else localStorage.removeItem(key);
}

/**
 * Belongs at the very start of a page. Android ends whole browsers in the background: they open their tabs again with the
 * history, but without the session storage.
 */
export function takeUpTab(): void {
  if (getTabName() !== null) return;
  try {
    dropTabCopies((copy) => Date.now() - Number.parseInt(copy, 10) > MAX_AGE_MS);
    const name: string = window.history.state?.[NAME] ?? Math.random().toString(36).slice(2);
    const copy = localStorage.getItem(COPY_PREFIX + name) ?? "{}";
    Object.assign(sessionStorage, JSON.parse(copy.slice(copy.indexOf("{"))), { [NAME]: name });
  } catch (error) {
    console.warn("What this tab held could not be brought back", error);
  }
}
