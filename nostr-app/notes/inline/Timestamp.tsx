import type { PointerEvent } from "react";
import { getIntlLanguage } from "../../i18n/intlLanguage.ts";
import { FormattedTimestamp } from "./FormattedTimestamp.tsx";

interface TimestampProps {
  /** Seconds. */
  timestamp: number;
  short?: boolean;
  className?: string;
}

/** How long ago something was; the exact time shows when the pointer rests on it. */
export function Timestamp({ timestamp, short = false, className }: TimestampProps) {
  // Browsers take long to write their first date, so it is written for who looks at it.
  function showExactTime({ currentTarget, pointerType }: PointerEvent) {
    if (pointerType === "mouse") {
      currentTarget.setAttribute("title", new Date(timestamp * 1000).toLocaleString(getIntlLanguage()));
    }
  }
  return (
    <span data-live className={className} onPointerEnter={showExactTime}>
      <FormattedTimestamp timestamp={timestamp} short={short} />
    </span>
  );
}
