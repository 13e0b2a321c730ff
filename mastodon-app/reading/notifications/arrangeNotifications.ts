import type { DisplayGroup } from "./groupNotifications.ts";

/** Above these the mentions are better read on a page of their own. */
const MENTIONS_SHARE = 0.33;
const MANY = 30;

const getDay = (time: string | null | undefined) => (time ? new Date(time).toDateString() : "");

function countBy(
  groups: readonly DisplayGroup[],
  getKey: (group: DisplayGroup) => string,
  getCount = (_: DisplayGroup) => 1,
) {
  const counts = new Map<string, number>();
  for (const group of groups) {
    const key = getKey(group);
    counts.set(key, (counts.get(key) ?? 0) + getCount(group));
  }
  return [...counts.values()];
}

/**
 * Whether the way to the mentions is a link to their own page. With few notifications or many mentions among them it is
 * a choice on the page itself.
 */
export function wantsMentionsPage(groups: readonly DisplayGroup[]): boolean {
  const mentions = groups.filter(({ type }) => type === "mention");
  const getCount = ({ notificationsCount = 1 }: DisplayGroup) => notificationsCount;
  const perHour = countBy(groups, ({ createdAt }) => createdAt?.slice(0, 13) ?? "", getCount);
  return (
    mentions.length / (groups.length || 1) < MENTIONS_SHARE ||
    countBy(mentions, ({ createdAt }) => getDay(createdAt)).some((count) => count > MANY) ||
    groups.some((group) => getCount(group) > MANY) ||
    perHour.some((count) => count > MANY)
  );
}

export interface DaySection {
  day: "today" | "yesterday" | "earlier";
  date: Date;
  groups: DisplayGroup[];
}

/** The notifications by the reader's own calendar. Today always stands first, also without any. */
export function arrangeByDay(groups: readonly DisplayGroup[], now: Date): DaySection[] {
  const yesterday = new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1);
  let section: DaySection = { day: "today", date: now, groups: [] };
  const sections = [section];
  for (const group of groups) {
    const day = getDay(group.createdAt) || section.date.toDateString();
    if (day !== section.date.toDateString()) {
      const isYesterday = day === yesterday.toDateString();
      section = {
        day: isYesterday ? "yesterday" : "earlier",
        date: new Date(group.createdAt ?? 0),
        groups: [],
      };
      sections.push(section);
    }
    section.groups.push(group);
  }
  return sections;
}
