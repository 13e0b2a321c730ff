import type { Settings } from "../../state/states.ts";

type ModeSettings = Readonly<Pick<Settings, "shortcutsViewMode" | "shortcutsColumnsMode">>;

/** Whether the home page is a desk of columns. An earlier setting counts where the user has chosen no mode since. */
export function isColumnMode({ shortcutsViewMode, shortcutsColumnsMode }: ModeSettings): boolean {
  return shortcutsViewMode ? shortcutsViewMode === "multi-column" : shortcutsColumnsMode;
}
