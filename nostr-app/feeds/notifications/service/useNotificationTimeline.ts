import { useSyncExternalStore } from "react";
import { notificationTimelineService as service } from "./notificationTimelineService.ts";

/** All that the current account was told, newest first, also what its owner doesn't want to see. */
export const useNotificationEvents = () => useSyncExternalStore(service.onDataChanged, service.getEvents);

/** Whether older ones may follow. */
export const useHasMoreNotifications = () => useSyncExternalStore(service.onDataChanged, service.hasMore);

/** Whether the relays have yet to answer for the first time. */
export const useNotificationsLoading = () =>
  useSyncExternalStore(service.onLoadingChanged, service.getInitialLoading);
