import { supportsFeature } from "../../core/api/features.ts";
import { store } from "../../core/storage/store.ts";
import { isRecord } from "../../core/util/isRecord.ts";
import { expandNotificationGroups, notificationsIterator } from "./fetchNotifications.ts";
import type { DisplayGroup } from "./groupNotifications.ts";

const KEY = "annualReportNotification";
const DECEMBER = 11;

const isOfYear =
  (year: number) =>
  (value: unknown): value is DisplayGroup =>
    isRecord(value) && isRecord(value.annualReport) && Number(value.annualReport.year) === year;

/** In December, the word that the year's report is ready. */
export async function findAnnualReport(now: Date): Promise<DisplayGroup | undefined> {
  if (now.getMonth() !== DECEMBER || !supportsFeature("@mastodon/annual-report")) return undefined;
  const isCurrent = isOfYear(now.getFullYear());
  const known = store.account.get(KEY, isCurrent);
  if (known) return known;
  const { value } = await notificationsIterator({ types: ["annual_report"] }).next();
  const [newest] = value && "notificationGroups" in value ? expandNotificationGroups(value) : [];
  if (!isCurrent(newest)) return undefined;
  store.account.set(KEY, newest);
  return newest;
}
