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
import type { NotificationFilter } from "../../services/constants/tabs.ts";

/** One sign for each thing that people do, the same in the list and where one chooses what a tab shows. */
export const NOTIFICATION_ICONS: Record<NotificationFilter, LucideIcon> = {
  mentions: AtSign,
  replies: MessageCircle,
  quotes: Quote,
  highlights: Highlighter,
  reposts: Repeat,
  likes: Heart,
  pollResponses: ChartBarBig,
  zaps: Zap,
};
