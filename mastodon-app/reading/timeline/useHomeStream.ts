import type { mastodon } from "masto";
import { useEffect } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { noteStreamed } from "../../core/api/newestAccounts.ts";
import { saveStatus, updateStatus } from "../../core/state/statuses.ts";

/** Edits and deletions reach the posts on screen. */
export function useHomeStream(): void {
  useEffect(() => {
    const { client, instance } = clientApi();
    let subscription: mastodon.streaming.Subscription | undefined;
    async function listen(streaming: mastodon.streaming.Client) {
      subscription = streaming.user.subscribe();
      for await (const { event, payload } of subscription) {
        if (event === "status.update") {
          noteStreamed(payload, instance);
          saveStatus(payload, instance);
        } else if (event === "delete") updateStatus(payload, instance, { _deleted: true });
      }
    }
    // A stream that ends takes nothing away: the page asks for news itself.
    const start = (streaming: mastodon.streaming.Client) => void listen(streaming).catch(() => {});
    const { streaming } = client;
    const forget = streaming ? undefined : client.onStreamingReady(start);
    if (streaming) start(streaming);
    return () => {
      forget?.();
      subscription?.unsubscribe();
    };
  }, []);
}
