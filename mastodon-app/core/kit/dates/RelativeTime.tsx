import { useEffect, useReducer, useRef } from "preact/hooks";
import { hasDate, readDate } from "./niceDateTime.ts";
import { getMicroText, getRelativeText } from "./relativeText.ts";

export interface RelativeTimeProps {
  datetime?: Date | string | number | null;
  format?: "micro";
}

/** How long a label holds; it counts for an hour and then stays, or thousands of them would wake for nothing. */
function getHoldMs(date: Date): number | undefined {
  const ageMs = Date.now() - date.getTime();
  if (ageMs < 60_000) return 10_000;
  return ageMs < 3_600_000 ? 60_000 : undefined;
}

/** When something happened, seen from now. */
export function RelativeTime({ datetime, format }: RelativeTimeProps) {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const ref = useRef<HTMLTimeElement>(null);
  const date = readDate(datetime ?? Number.NaN);
  const timeMs = date.getTime();

  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    let frame = 0;
    const schedule = () => {
      const holdMs = getHoldMs(new Date(timeMs));
      if (holdMs) timer = setTimeout(wait, holdMs);
    };
    const wait = () => {
      frame = requestAnimationFrame(() => {
        redraw(undefined);
        schedule();
      });
    };
    schedule();
    return () => {
      clearTimeout(timer);
      cancelAnimationFrame(frame);
    };
  }, [timeMs]);

  // Whoever comes back after hours finds how old it is by now.
  useEffect(() => {
    const update = () => {
      if (!document.hidden) redraw(undefined);
    };
    document.addEventListener("visibilitychange", update);
    return () => document.removeEventListener("visibilitychange", update);
  }, []);

  // The platform takes its time over the first date that it writes, and nobody points at this one yet.
  useEffect(() => {
    if (ref.current) ref.current.title = date.toLocaleString();
  }, [timeMs]);

  if (!hasDate(datetime)) return null;
  const text = format === "micro" ? getMicroText(date, Date.now()) : getRelativeText(date, Date.now());
  return (
    <time ref={ref} dateTime={date.toISOString()}>
      {text}
    </time>
  );
}
