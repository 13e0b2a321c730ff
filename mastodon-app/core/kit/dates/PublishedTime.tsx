import { hasDate, isDay, readDay } from "./niceDateTime.ts";
import { RelativeTime } from "./RelativeTime.tsx";
import { getMicroDate } from "./relativeText.ts";

/** When a page of the web appeared. Many name only the day: hours since then would be made up. */
export function PublishedTime({ datetime }: { datetime?: string | null }) {
  if (!datetime || !hasDate(datetime)) return null;
  if (!isDay(datetime)) return <RelativeTime datetime={datetime} format="micro" />;
  return <time dateTime={datetime.slice(0, 10)}>{getMicroDate(readDay(datetime), Date.now())}</time>;
}
