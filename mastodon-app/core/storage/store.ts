import { attempt } from "../util/attempt.ts";
import { isRecord } from "../util/isRecord.ts";
import { getCurrentAccountKey } from "./accounts.ts";
import { cookie, sessionCookie } from "./cookies.ts";
import { local, session } from "./keyValueStorage.ts";

/** Values of the current account: one JSON object per key holds those of all accounts side by side. */
const account = {
  get,
  set(key: string, value: unknown): void {
    attempt(() => {
      local.setJSON(key, { ...local.getJSON(key, isRecord), [getCurrentAccountKey()]: value });
    });
  },
  del(key: string): void {
    attempt(() => {
      const { [getCurrentAccountKey()]: _, ...others } = local.getJSON(key, isRecord) ?? {};
      local.setJSON(key, others);
    });
  },
};

function get(key: string): unknown;
function get<Value>(key: string, isValid: (value: unknown) => value is Value): Value | null;
function get(key: string, isValid?: (value: unknown) => boolean): unknown {
  const value = attempt(() => {
    const accountKey = getCurrentAccountKey();
    const values = local.getJSON(key, isRecord);
    return values?.[accountKey];
  });
  return isValid && !isValid(value) ? null : value;
}

/**
 * Everything that is kept between page loads. `local` lasts and is shared by all tabs, `session` belongs to this tab,
 * `account` keeps one value a key for the current account. Nothing here throws; what can't be read is null.
 */
export const store = { local, session, cookie, sessionCookie, account };
