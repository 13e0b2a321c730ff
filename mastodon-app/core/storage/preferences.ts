import type { mastodon } from "masto";
import { isRecord } from "../util/isRecord.ts";
import { memoize } from "../util/memoize.ts";
import { getCurrentAccount } from "./accounts.ts";
import { store } from "./store.ts";

/** What the user has chosen on the server, such as "posting:default:visibility". */
export type Preferences = Partial<mastodon.v1.Preference> & { "posting:default:quote_policy"?: string };

/** The same as the account said it at the sign-in: some servers have no preferences, others are slow to tell them. */
function readAccountDefaults(): Preferences {
  const { privacy, sensitive, language } = getCurrentAccount()?.info.source ?? {};
  return {
    ...(privacy && { "posting:default:visibility": privacy }),
    ...(typeof sensitive === "boolean" && { "posting:default:sensitive": sensitive }),
    ...(language && { "posting:default:language": language }),
  };
}

export const getPreferences = memoize(
  (): Preferences => store.account.get("preferences", isPreferences) ?? readAccountDefaults(),
  { expires: 60_000 },
);

// Another tab may have stored new ones.
globalThis.addEventListener?.("storage", () => getPreferences.cache.clear());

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
