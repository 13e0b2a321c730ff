/*
 * Draws a scheduled post as one button, with its time above a small read-only view of the post,
 * and exports the two time helpers used for that. The distance to the moment picks one word that
 * serves both as icon and as class name.
 */
import { RichText } from "../../../core/i18n/RichText.tsx";
import { niceDateTime } from "../../../core/kit/dates/niceDateTime.ts";
import { RelativeTime } from "../../../core/kit/dates/RelativeTime.tsx";
import { Icon } from "../../../core/kit/icons/Icon.tsx";
import type { StoredStatus } from "../../../core/state/states.ts";
import { StatusView } from "../../post/StatusView.tsx";
import "./scheduled.css";

const HOUR_MS = 3_600_000;

/** How far away a moment is, as an icon. */
export function getTimeUnit(scheduledAt: string, nowMs: number): "time" | "day" | "month" {
  const hours = (Date.parse(scheduledAt) - nowMs) / HOUR_MS;
  // A moment that has passed gives negative hours and lands here too. Exactly 24 hours is already
  // "day", and 720 hours are 30 days, so 31 days (744 hours) give "month".
  if (hours < 24) return "time";
  return hours < 720 ? "day" : "month";
}

export const getFullDate = (date: Date | string) =>
  niceDateTime(date, { formatOpts: { weekday: "short", second: "numeric" } });

export interface ScheduledPostPreviewProps {
  status: StoredStatus;
  scheduledAt: string;
  onClick: () => void;
}

export function ScheduledPostPreview({ status, scheduledAt, onClick }: ScheduledPostPreviewProps) {
  // Read once per render and not renewed by a timer here, so the icon changes only when the
  // preview is drawn again.
  const unit = getTimeUnit(scheduledAt, Date.now());
  return (
    <button type="button" class="scheduled-post" onClick={onClick}>
      <span class={`scheduled-at ${unit}`}>
        <Icon icon={unit} />{" "}
        <span>
          <RichText
            text="Scheduled <0><1/></0> <2>({0})</2>"
            values={[getFullDate(scheduledAt)]}
            components={[
              <b key="0" />,
              <RelativeTime key="1" datetime={scheduledAt} />,
              <small key="2" class="insignificant" />,
            ]}
          />
        </span>
      </span>
      <StatusView status={status} size="s" previewMode readOnly />
    </button>
  );
}
