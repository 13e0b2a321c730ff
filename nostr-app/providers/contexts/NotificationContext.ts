import { createContext, useSyncExternalStore } from "react";
import { useProvided } from "./useProvided.ts";

export interface Notifications {
  /** Something unseen has come that the user's first notification tab shows. */
  hasNewNotification: boolean;
  /** Seconds. What is older counts as seen. */
  getNotificationsSeenAt: () => number;
  /** Whether it was opened since the user last left the page of notifications, or changed accounts. */
  isNotificationRead: (eventId: string) => boolean;
  markNotificationAsRead: (eventId: string) => void;
  /** Hears of each such change. Returns what ends the listening. */
  listenReadMarks: (listener: () => void) => () => void;
}

export const NotificationContext = createContext<Notifications | undefined>(undefined);

export const useNotification = () =>
  useProvided(NotificationContext, "useNotification must be used within a NotificationProvider");

/** Draws only the row anew that was opened. */
export function useIsNotificationRead(eventId: string): boolean {
  const { listenReadMarks, isNotificationRead } = useNotification();
  return useSyncExternalStore(listenReadMarks, () => isNotificationRead(eventId));
}
