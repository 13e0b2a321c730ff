const PAUSE_MS = 60_000;

/** Whether the client itself has loaded this tab anew within the last minute, for that reason. */
export const hasJustReloaded = (reason: string): boolean =>
  Date.now() - Number(sessionStorage.getItem(reason)) < PAUSE_MS;

/** Comes before such a reload. False when nothing would keep the page from reloading for ever. */
export function noteReload(reason: string): boolean {
  // Where the browser refuses storage, the page's own lasts only until then.
  if (!(sessionStorage instanceof Storage)) return false;
  try {
    sessionStorage.setItem(reason, String(Date.now()));
  } catch {
    // No room: then an older time stands there.
  }
  return hasJustReloaded(reason);
}
