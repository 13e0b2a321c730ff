import { states } from "../state/states.ts";
import { isRecord } from "../util/isRecord.ts";

/**
 * Opens a composer with what another app has shared with the client; the service worker hands it over.
 * @param showCompose refuses, in words, while another post is being written.
 */
export function receiveSharedContent(showCompose: (request: true) => void): void {
  navigator.serviceWorker?.addEventListener("message", ({ data: message }: MessageEvent<unknown>) => {
    if (!isRecord(message) || message.action !== "compose-with-shared-data" || !isRecord(message.data))
      return;
    const { title, text, url, files } = message.data;
    if (!states.showCompose) {
      globalThis.__SHARED_DATA__ = {
        initialText: [title, text, url].filter(Boolean).join("\n\n"),
        files: Array.isArray(files) ? files.filter((file) => file instanceof File) : [],
      };
    }
    showCompose(true);
  });
}
