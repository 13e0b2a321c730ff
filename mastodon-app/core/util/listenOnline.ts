/** Right after a device has come online its first requests often fail: names are not found yet, or the line changes. */
const SETTLED_AFTER_MS = 3000;

const listeners = new Set<() => void>();
let timer: ReturnType<typeof setTimeout> | undefined;

const tell = () => {
  for (const listener of [...listeners]) listener();
};

globalThis.window?.addEventListener("online", () => {
  clearTimeout(timer);
  timer = setTimeout(tell, SETTLED_AFTER_MS);
  tell();
});

/**
 * For what failed without a network: calls when the device comes online, and once more a moment later. Who has got what
 * was missing ends the calls with what this returns.
 */
export function listenOnline(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}
