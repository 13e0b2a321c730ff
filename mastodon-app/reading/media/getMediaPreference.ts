import { getPreferences } from "../../core/storage/preferences.ts";

/** What the user wants to see of media: "default", "show_all" or "hide_all". */
export const getMediaPreference = (): string =>
  String(getPreferences()["reading:expand:media"] ?? "default").toLowerCase();
