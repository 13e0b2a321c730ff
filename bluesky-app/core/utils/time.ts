import { Signal, untrack } from "../signals.ts";
import { now, toServerTime } from "./serverClock.ts";

type DateInput = Date | string | number;

const SECOND_MS = 1000;
const MINUTE_MS = 60 * SECOND_MS;
const HOUR_MS = 60 * MINUTE_MS;
const DAY_MS = 24 * HOUR_MS;
const UNITS: readonly (readonly [ms: number, suffix: string])[] = [
  [365 * DAY_MS, "y"],
  [30 * DAY_MS, "mo"],
  [DAY_MS, "d"],
  [HOUR_MS, "h"],
  [MINUTE_MS, "m"],
  [SECOND_MS, "s"],
];

/**
 * Ages are measured from the moment at which the page was entered, came back to the front or got a new list, so that
 * all times on a page agree and stand still while it is read. By the device's clock.
 */
let measuredAtMs = Date.now();
/** Whoever draws an age draws it again when somebody comes back to the page after a while. */
const $returns = new Signal.State(0);
export function renewRelativeTimeBase(): void {
  measuredAtMs = Date.now();
}
if (typeof window !== "undefined") {
  window.addEventListener("page-transition", renewRelativeTimeBase);
  document.addEventListener("visibilitychange", () => {
    if (document.hidden) return;
    const isOutdated = Date.now() - measuredAtMs >= MINUTE_MS;
    renewRelativeTimeBase();
    if (isOutdated) $returns.set(untrack(() => $returns.get()) + 1);
  });
}

/** Changes when the ages on the page may read differently. */
export function getRelativeTimeBase(): number {
  $returns.get();
  return toServerTime(measuredAtMs);
}

export function displayRelativeTime(timestamp: DateInput): string {
  const ageMs = getRelativeTimeBase() - new Date(timestamp).getTime();
  const unit = UNITS.find(([ms]) => ageMs >= ms);
  return unit ? `${Math.floor(ageMs / unit[0])}${unit[1]}` : "1m";
}

/**
 * Writes dates in the device's time zone, also when somebody has travelled with an open page. A formatter is built
 * anew for that only: building one takes longer than drawing the post whose time it tells.
 */
export function createDateFormat(
  locale: string | undefined,
  options: Intl.DateTimeFormatOptions,
): (timestamp: DateInput) => string {
  let formatter: Intl.DateTimeFormat | undefined;
  let madeAtOffset: number | undefined;
  return (timestamp) => {
    const date = new Date(timestamp);
    if (Number.isNaN(date.getTime())) return String(date);
    const offset = new Date().getTimezoneOffset();
    if (!formatter || offset !== madeAtOffset) formatter = new Intl.DateTimeFormat(locale, options);
    madeAtOffset = offset;
    return formatter.format(date);
  };
}

const DATE_FORMAT = { month: "long", day: "numeric", year: "numeric" } as const;
export const formatFullDate = createDateFormat("en-US", DATE_FORMAT);
export const formatFullTimestamp = createDateFormat("en-US", {
  ...DATE_FORMAT,
  hour: "numeric",
  minute: "2-digit",
});

const differenceMs = (a: DateInput, b: DateInput) => new Date(a).getTime() - new Date(b).getTime();

export function differenceInMinutes(a: DateInput, b: DateInput): number {
  return Math.trunc(Math.abs(differenceMs(a, b)) / MINUTE_MS);
}
/** Signed, and raised to the next whole hour. */
export function differenceInHours(a: DateInput, b: DateInput): number {
  return Math.ceil(differenceMs(a, b) / HOUR_MS);
}
/** Signed, and raised to the next whole day. */
export function differenceInDays(a: DateInput, b: DateInput): number {
  return Math.ceil(differenceMs(a, b) / DAY_MS);
}

/** As records hold their times. A post dated by a clock that is a day slow would stand below yesterday's. */
export function getCurrentTimestamp(): string {
  return new Date(now()).toISOString();
}
