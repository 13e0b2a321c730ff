import { createContext, useSyncExternalStore } from "react";
import { useProvided } from "./useProvided.ts";

/** What was opened on this visit to the notifications. */
export interface NotificationMarks {
  /** Whether it was opened since the user last left the page of notifications, or changed accounts. */
  isNotificationRead: (eventId: string) => boolean;
  markNotificationAsRead: (eventId: string) => void;
  /** Hears of each such change. Returns what ends the listening. */
  listenReadMarks: (listener: () => void) => () => void;
}

export interface Notifications extends NotificationMarks {
  /** Something unseen has come that the user's first notification tab shows. */
  hasNewNotification: boolean;
  /** Seconds. What is older counts as seen. */
  getNotificationsSeenAt: () => number;
}

export const NotificationContext = createContext<Notifications | undefined>(undefined);

export const useNotification = () =>
  useProvided(NotificationContext, "useNotification must be used within a NotificationProvider");

/** The same marks. Apart from the rest, so that rows aren't drawn with each way to their page. */
export const NotificationMarksContext = createContext<NotificationMarks | undefined>(undefined);

export const useNotificationMarks = () =>
  useProvided(NotificationMarksContext, "useNotificationMarks must be used within a NotificationProvider");

/** Draws only the row anew that was opened. */
export function useIsNotificationRead(eventId: string): boolean {
  const { listenReadMarks, isNotificationRead } = useNotificationMarks();
  return useSyncExternalStore(listenReadMarks, () => isNotificationRead(eventId));
}
