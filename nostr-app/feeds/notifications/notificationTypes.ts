import {
  AtSign,
  ChartBarBig,
  Heart,
  Highlighter,
  type LucideIcon,
  MessageCircle,
  Quote,
  Repeat,
  Zap,
} from "lucide-react";
import type { ComponentType } from "react";
import { NOTIFICATION_FILTERS, type NotificationFilter } from "../../services/constants/tabs.ts";
import { HighlightNotification } from "./rows/HighlightNotification.tsx";
import { MentionNotification } from "./rows/MentionNotification.tsx";
import type { NotificationProps } from "./rows/NotificationRow.tsx";
import { PollResponseNotification } from "./rows/PollResponseNotification.tsx";
import { ReactionNotification } from "./rows/ReactionNotification.tsx";
import { RepostNotification } from "./rows/RepostNotification.tsx";
import { ZapNotification } from "./rows/ZapNotification.tsx";

interface NotificationType {
  /** A message key: what one chooses for a tab. */
  label: string;
  /** The same in the list and where one chooses. */
  Icon: LucideIcon;
  /** Of the colour that says that it is chosen. */
  hue: number;
  Row: ComponentType<NotificationProps>;
}

/**
 * What the client shows for each thing that people do, in the order in which one chooses. Which events are meant stands in
 * `service/notificationKinds`.
 */
export const notificationTypes: Record<NotificationFilter, NotificationType> = {
  mentions: { label: "Mentions", Icon: AtSign, hue: 350, Row: MentionNotification },
  replies: { label: "Replies", Icon: MessageCircle, hue: 255, Row: MentionNotification },
  quotes: { label: "Quotes", Icon: Quote, hue: 165, Row: MentionNotification },
  highlights: { label: "Highlights", Icon: Highlighter, hue: 50, Row: HighlightNotification },
  reposts: { label: "Reposts", Icon: Repeat, hue: 145, Row: RepostNotification },
  likes: { label: "Like", Icon: Heart, hue: 15, Row: ReactionNotification },
  pollResponses: { label: "Poll", Icon: ChartBarBig, hue: 295, Row: PollResponseNotification },
  zaps: { label: "Zaps", Icon: Zap, hue: 85, Row: ZapNotification },
};

const order = Object.keys(notificationTypes);
export const notificationFilterOptions = NOTIFICATION_FILTERS.toSorted(
  (a, b) => order.indexOf(a) - order.indexOf(b),
);
