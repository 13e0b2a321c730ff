const EVENT = "missing-code";

/** Browsers remember that a module could not be fetched: asking again doesn't help, and nothing else would tell the user. */
export const noteMissingCode = (): void => void dispatchEvent(new Event(EVENT));

/** Gives a function that ends it. */
export function watchMissingCode(callback: () => void): () => void {
  addEventListener(EVENT, callback);
  return () => removeEventListener(EVENT, callback);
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
