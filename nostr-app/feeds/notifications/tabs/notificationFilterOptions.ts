import type { NotificationFilter } from "../../../services/constants/tabs.ts";

interface NotificationFilterOption {
  value: NotificationFilter;
  /** A message key. */
  label: string;
}

/** What a tab can show, in the order in which one chooses from it. */
export const notificationFilterOptions: readonly NotificationFilterOption[] = [
  { value: "mentions", label: "Mentions" },
  { value: "replies", label: "Replies" },
  { value: "quotes", label: "Quotes" },
  { value: "highlights", label: "Highlights" },
  { value: "reposts", label: "Reposts" },
  { value: "likes", label: "Like" },
  { value: "pollResponses", label: "Poll" },
  { value: "zaps", label: "Zaps" },
];
