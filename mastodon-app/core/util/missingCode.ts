/** Who waits for code that could not be fetched */
const missing = new Set<object>();
const listeners = new Set<() => void>();

/**
 * Browsers can remember that a module could not be fetched: asking again then doesn't help, and nothing else would tell
 * the user.
 */
export function noteCode(owner: object, isMissing: boolean): void {
  if (missing.has(owner) === isMissing) return;
  if (isMissing) missing.add(owner);
  else missing.delete(owner);
  for (const listener of listeners) listener();
}

export const isCodeMissing = (): boolean => missing.size > 0;

/** Gives a function that ends it. */
export function watchMissingCode(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Brings what could not be fetched. While the server can't be reached, the page stays: it can still be read. */
export async function reloadForCode(): Promise<void> {
  try {
    const { ok } = await fetch(document.baseURI, { cache: "no-store" });
    if (ok) location.reload();
  } catch (error) {
    console.warn("[main]", error);
  }
}
