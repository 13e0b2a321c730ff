import { LongFormArticle } from "nostr-tools/kinds";

/** Also the order in which a tab keeps its filters. */
export const NOTIFICATION_FILTERS = [
  "mentions",
  "replies",
  "likes",
  "quotes",
  "reposts",
  "zaps",
  "highlights",
  "pollResponses",
] as const;
export type NotificationFilter = (typeof NOTIFICATION_FILTERS)[number];

export interface NotificationTab {
  id: string;
  /** The id of the tab that the client brings; none for the user's own. */
  builtin?: string;
  label: string;
  filters: NotificationFilter[];
  hidden?: boolean;
}

export const DEFAULT_NOTIFICATION_TABS: readonly NotificationTab[] = [
  { id: "all", builtin: "all", label: "All", filters: [...NOTIFICATION_FILTERS] },
  {
    id: "mentions",
    builtin: "mentions",
    label: "Mentions",
    filters: ["mentions", "replies", "quotes", "highlights"],
  },
  {
    id: "reactions",
    builtin: "reactions",
    label: "Reactions",
    filters: ["likes", "reposts", "pollResponses"],
  },
  { id: "zaps", builtin: "zaps", label: "Zaps", filters: ["zaps"] },
];

export interface FeedTab {
  id: string;
  /** The id of the tab that the client brings; none for the user's own. */
  builtin?: string;
  label: string;
  hideReplies?: boolean;
  kinds?: number[];
  hidden?: boolean;
}

export const DEFAULT_FEED_TABS: readonly FeedTab[] = [
  { id: "posts", builtin: "posts", label: "Notes", hideReplies: true },
  { id: "postsAndReplies", builtin: "postsAndReplies", label: "Replies" },
  { id: "24h", builtin: "24h", label: "24h Pulse" },
  { id: "articles", builtin: "articles", label: "Articles", kinds: [LongFormArticle] },
];
