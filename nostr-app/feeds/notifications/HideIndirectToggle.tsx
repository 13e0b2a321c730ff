/*
 * Draws a title bar button that flips one flag without keeping it: it reads hideIndirect from the
 * context and hands the opposite back, so the provider above decides where the choice is stored.
 */
import { Eye, EyeOff } from "lucide-react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { useHideIndirectNotifications } from "./HideIndirectNotificationsContext.ts";

/** Leaves out, or brings back, what was not meant for the user. */
export function HideIndirectToggle() {
  const t = useMessages();
  // Without a provider above it the context's default holds: the flag stays false and a press
  // changes nothing.
  const { hideIndirect, updateHideIndirect } = useHideIndirectNotifications();
  const Icon = hideIndirect ? EyeOff : Eye;
  return (
    <Button
      variant="toggle"
      size="titlebar-icon"
      aria-label={t("Hide indirect")}
      aria-pressed={hideIndirect}
      title={t(hideIndirect ? "Indirect notifications hidden" : "Indirect notifications shown")}
      onClick={() => updateHideIndirect(!hideIndirect)}
    >
      <Icon aria-hidden />
    </Button>
  );
}
