import type { mastodon } from "masto";
import { isRecord } from "../util/isRecord.ts";
import { memoize } from "../util/memoize.ts";
import { store } from "./store.ts";

/** What the user has chosen on the server, such as "posting:default:visibility". */
export type Preferences = Partial<mastodon.v1.Preference> & { "posting:default:quote_policy"?: string };

export const getPreferences = memoize(
  (): Preferences => store.account.get("preferences", isPreferences) ?? {},
  { expires: 60_000 },
);

export function setPreferences(preferences: Preferences): void {
  getPreferences.cache.clear();
  store.account.set("preferences", preferences);
}

export function hasPreferences(): boolean {
  return store.account.get("preferences", isPreferences) !== null;
}

function isPreferences(value: unknown): value is Preferences {
  return isRecord(value);
}
