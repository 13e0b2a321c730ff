import { supportsHover } from "../../services/util/device.ts";
import { FormattedTimestamp } from "./FormattedTimestamp.tsx";

interface TimestampProps {
  /** Seconds. */
  timestamp: number;
  short?: boolean;
  className?: string;
}

/** How long ago something was; the exact time shows when the pointer rests on it. */
export function Timestamp({ timestamp, short = false, className }: TimestampProps) {
  const title = supportsHover() ? new Date(timestamp * 1000).toLocaleString() : undefined;
  return (
    <span className={className} title={title}>
      <FormattedTimestamp timestamp={timestamp} short={short} />
    </span>
  );
}
