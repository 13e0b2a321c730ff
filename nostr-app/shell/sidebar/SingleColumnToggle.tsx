/*
 * Switches the preference between the single-column and two-column layouts. A wide sidebar has
 * room for both choices side by side; a collapsed one gets a single button. Both forms read and
 * write the same preference, so they agree when the sidebar changes its width.
 */
import { Columns2, RectangleVertical } from "lucide-react";
import { useUserPreferences } from "../../providers/contexts/UserPreferencesContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { SidebarItem } from "./SidebarItem.tsx";
import "./SingleColumnToggle.css";

/** Chooses whether what opens lies over the page or beside it. */
export function SingleColumnToggle({ collapse }: { collapse: boolean }) {
  const t = useMessages();
  const { enableSingleColumnLayout: isSingle, updateEnableSingleColumnLayout } = useUserPreferences();
  // Icon and title name the layout in force, not the one a press brings. A press flips it.
  if (collapse) {
    return (
      <SidebarItem
        collapse
        title={isSingle ? "Single-column" : "Two-column"}
        onClick={() => updateEnableSingleColumnLayout(!isSingle)}
      >
        {isSingle ? <RectangleVertical aria-hidden /> : <Columns2 aria-hidden />}
      </SidebarItem>
    );
  }
  // Here each button sets a fixed value, so pressing the chosen one again changes nothing. Exactly
  // one has aria-pressed true.
  return (
    <div className="column-toggle" data-single={isSingle || undefined}>
      <button
        type="button"
        title={t("Two-column")}
        aria-label={t("Two-column")}
        aria-pressed={!isSingle}
        onClick={() => updateEnableSingleColumnLayout(false)}
      >
        <Columns2 aria-hidden />
      </button>
      <button
        type="button"
        title={t("Single-column")}
        aria-label={t("Single-column")}
        aria-pressed={isSingle}
        onClick={() => updateEnableSingleColumnLayout(true)}
      >
        <RectangleVertical aria-hidden />
      </button>
    </div>
  );
}
