/*
 * Creates the one notification timeline that the hooks subscribe to, and passes received events on
 * to the threads and the note stats.
 */
import { stuffStatsService } from "../../../notes/stats/stuffStatsService.ts";
import { clientService, threadService } from "../../../services/singletons.ts";
import { createNotificationTimelineService } from "./notificationTimeline.ts";

export const notificationTimelineService = createNotificationTimelineService({
  client: clientService,
  onReceived: (events) => {
    // The promise is not awaited, so the stats below are updated without waiting for the threads.
    void threadService.addRepliesToThread(events);
    stuffStatsService.updateStuffStatsByEvents(events);
  },
});
