/*
 * Draws one toggle button for each filter option and marks those in the given list as pressed. It
 * keeps no state: a press is reported to the parent, which works out the new list and passes it
 * back.
 */
import type { CSSProperties } from "react";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import type { NotificationFilter } from "../../../services/constants/tabs.ts";
import { notificationFilterOptions, notificationTypes } from "../notificationTypes.ts";
import "./NotificationFilterToggles.css";

interface NotificationFilterTogglesProps {
  filters: readonly NotificationFilter[];
  /**
   * Gets the filter that was pressed, not the resulting list, whether it was on or off.
   */
  onToggle: (filter: NotificationFilter) => void;
  disabled?: boolean;
  /**
   * Without visible labels, the name is still there for screen readers and as a tooltip.
   */
  showLabels?: boolean;
}

/** Chooses what a tab shows. */
export function NotificationFilterToggles({
  filters,
  onToggle,
  disabled = false,
  showLabels = false,
}: NotificationFilterTogglesProps) {
  const t = useMessages();
  return (
    <div className="notification-filters">
      {notificationFilterOptions.map((value) => {
        const { label, Icon, hue } = notificationTypes[value];
        // CSSProperties doesn't know custom properties, so the type is widened to let the hue
        // reach the stylesheet.
        const style: CSSProperties & { "--hue": number } = { "--hue": hue };
        return (
          <button
            key={value}
            type="button"
            className="notification-filter"
            style={style}
            aria-pressed={filters.includes(value)}
            aria-label={t(label)}
            title={t(label)}
            disabled={disabled}
            onClick={() => onToggle(value)}
          >
            <Icon aria-hidden />
            {showLabels && <span>{t(label)}</span>}
          </button>
        );
      })}
    </div>
  );
}
