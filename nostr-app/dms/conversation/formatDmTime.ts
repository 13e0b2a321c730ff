/*
 * Writes the time of a message in one of four forms: the hour alone for today, then yesterday, a
 * weekday or a date with the hour. The cases are tried in that order, all in the local time zone.
 */
import { getFormatter, getLanguage } from "../../i18n/catalogues.ts";
import type { lookupMessage } from "../../i18n/lookupMessage.ts";

const DAY_MS = 24 * 60 * 60 * 1000;
const DAYS_BY_NAME = 7;

const startOfDay = (date: Date) => new Date(date.getFullYear(), date.getMonth(), date.getDate());

/** When a group of messages began, as people say it. `createdAt` is in seconds. */
export function formatDmTime(createdAt: number, t: typeof lookupMessage, now = new Date()): string {
  const date = new Date(createdAt * 1000);
  const time = [date.getHours(), date.getMinutes()].map((part) => String(part).padStart(2, "0")).join(":");
  const today = startOfDay(now);
  const day = startOfDay(date).getTime();
  if (day === today.getTime()) return time;
  // Not every day has 24 hours.
  const yesterday = new Date(today.getFullYear(), today.getMonth(), today.getDate() - 1);
  if (day === yesterday.getTime()) return t("dm time yesterday", { yesterday: t("Yesterday"), time });
  // Counts time that has passed, not calendar days: seen on a Wednesday at 12:00, last Wednesday
  // 12:30 is 6.98 days ago and gets its weekday, while 11:00 is 7.04 and gets a date. Later days
  // than today give a negative number, so they get a weekday too.
  if (Math.trunc((now.getTime() - date.getTime()) / DAY_MS) < DAYS_BY_NAME) {
    return t("dm time weekday", { weekday: t(`weekday_${date.getDay()}`), time });
  }
  const formatter = date.getFullYear() === now.getFullYear() ? "date_short" : "date";
  const written = getFormatter(formatter)?.(date, getLanguage()) ?? date.toLocaleDateString();
  return t("dm time date", { date: written, time });
}
