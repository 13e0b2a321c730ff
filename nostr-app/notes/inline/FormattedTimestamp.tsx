import dayjs from "dayjs";
import { useSyncExternalStore } from "react";
import type { lookupMessage } from "../../i18n/lookupMessage.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { listenMinutes } from "../../services/util/minutes.ts";

const UNITS = [
  { unit: "day", long: "day ago", short: "n d" },
  { unit: "hour", long: "hour ago", short: "n h" },
  { unit: "minute", long: "minute ago", short: "n m" },
] as const;

interface FormattedTimestampProps {
  /** Seconds. */
  timestamp: number;
  short?: boolean;
}

function formatAge({ timestamp, short = false }: FormattedTimestampProps, t: typeof lookupMessage): string {
  const now = dayjs();
  const time = dayjs(timestamp * 1000);
  if (now.diff(time, "month") >= 2) return t("date", { timestamp: timestamp * 1000 });
  for (const { unit, ...keys } of UNITS) {
    const count = now.diff(time, unit);
    if (count >= 1) return short ? t(keys.short, { n: count }) : t(keys.long, { count });
  }
  return t("just now");
}

/** How long ago something was, or its date once it is older than two months. */
export function FormattedTimestamp(props: FormattedTimestampProps) {
  const t = useMessages();
  return useSyncExternalStore(listenMinutes, () => formatAge(props, t));
}
