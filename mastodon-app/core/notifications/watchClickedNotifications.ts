import { states } from "../state/states.ts";
import { isRecord } from "../util/isRecord.ts";

/** Takes in which of the system's notifications was pressed; the service worker tells. */
export function watchClickedNotifications(): void {
  navigator.serviceWorker?.addEventListener("message", ({ data: message }: MessageEvent<unknown>) => {
    if (!isRecord(message) || message.type !== "notification") return;
    const { id, accessToken } = message;
    if (!id || typeof accessToken !== "string") return;
    states.routeNotification = { id: String(id), accessToken };
  });
}
