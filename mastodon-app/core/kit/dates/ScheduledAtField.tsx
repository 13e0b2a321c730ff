import { useEffect, useRef, useState } from "preact/hooks";
import { getInterfaceLanguage } from "../../i18n/catalogRuntime.ts";

const SOONEST_MS = 360_000;
const LATEST_MS = 2_160 * 3_600_000;
const RENEWAL_MS = 10_000;
const MINUTE_MS = 60_000;

/** A moment as a field for local dates takes it, to the minute, on the clock of its own day. */
export function toLocalText(ms: number): string {
  const offsetMinutes = new Date(ms).getTimezoneOffset();
  return new Date(ms - offsetMinutes * MINUTE_MS).toISOString().slice(0, 16);
}

export interface ScheduledAtFieldProps {
  scheduledAt: Date | null | undefined;
  /** Nothing while the field holds no date */
  setScheduledAt: (date: Date | null) => void;
}

/** When a post goes out: in six minutes at the soonest, within ninety days at the latest. */
export function ScheduledAtField({ scheduledAt, setScheduledAt }: ScheduledAtFieldProps) {
  const [nowMs, setNowMs] = useState(Date.now);
  // The field stays while somebody empties it.
  const initial = useRef(scheduledAt);
  initial.current ??= scheduledAt;
  useEffect(() => {
    const timer = setInterval(() => setNowMs(Date.now()), RENEWAL_MS);
    return () => clearInterval(timer);
  }, []);
  if (!initial.current) return null;

  return (
    <input
      type="datetime-local"
      name="scheduledAt"
      required
      defaultValue={toLocalText(initial.current.getTime())}
      min={toLocalText(nowMs + SOONEST_MS)}
      max={toLocalText(nowMs + LATEST_MS)}
      onChange={({ currentTarget }) => {
        const date = new Date(currentTarget.value);
        setScheduledAt(Number.isNaN(date.getTime()) ? null : date);
      }}
    />
  );
}

/** "Central European Standard Time" */
export function getTimeZoneName(): string {
  const parts = new Intl.DateTimeFormat(getInterfaceLanguage(), { timeZoneName: "long" }).formatToParts(
    new Date(),
  );
  return parts.find(({ type }) => type === "timeZoneName")?.value ?? "";
}
