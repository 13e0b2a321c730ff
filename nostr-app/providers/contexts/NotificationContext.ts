import { createContext } from "react";
import { useProvided } from "./useProvided.ts";

export interface Notifications {
  /** Something unseen has come that the user's first notification tab shows. */
  hasNewNotification: boolean;
  /** Seconds. What is older counts as seen. */
  getNotificationsSeenAt: () => number;
  /** Whether it was opened since the user last left the page of notifications, or changed accounts. */
  isNotificationRead: (eventId: string) => boolean;
  markNotificationAsRead: (eventId: string) => void;
}

export const NotificationContext = createContext<Notifications | undefined>(undefined);

export const useNotification = () =>
  useProvided(NotificationContext, "useNotification must be used within a NotificationProvider");
