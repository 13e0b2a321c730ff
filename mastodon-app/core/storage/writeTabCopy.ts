import { local, session } from "./keyValueStorage.ts";

/** In session storage: when the newest copy was made of what lies there. One that is newer was made by a later page of the tab. */
export const COPIED_AT = "tabCopiedAt";

/** Writes when it was copied, when the page began that does it, and the items. */
export function writeTabCopy(key: string, items: unknown[]): void {
  const nowMs = Math.max(Date.now(), Number(session.get(COPIED_AT)) + 1);
  session.set(COPIED_AT, String(nowMs));
  // Where there is no room for the new one, the old one would come back.
  local.del(key);
  local.set(key, `${nowMs} ${performance.timeOrigin} ${JSON.stringify(items)}`);
}
