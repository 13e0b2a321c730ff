import type { mastodon } from "masto";
import { useEffect } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { noteStreamed } from "../../core/api/newestAccounts.ts";
import { saveStatus, updateStatus } from "../../core/state/statuses.ts";

/** So long after the stream has ended it is asked for again. */
const AGAIN_AFTER_MS = 20_000;

/** Edits and deletions reach the posts on screen. */
export function useHomeStream(): void {
  useEffect(() => {
    const { client, instance } = clientApi();
    let subscription: mastodon.streaming.Subscription | undefined;
    let again: ReturnType<typeof setTimeout> | undefined;
    let isLeft = false;
    async function listen() {
      subscription = client.streaming?.user.subscribe();
      for await (const { event, payload } of subscription ?? []) {
        if (event === "status.update") {
          noteStreamed(payload, instance);
          saveStatus(payload, instance);
        } else if (event === "delete") updateStatus(payload, instance, { _deleted: true });
      }
    }
    // A stream that ends takes nothing away: the page asks for news itself.
    async function follow() {
      await listen().catch(() => {});
      if (!isLeft) again = setTimeout(follow, AGAIN_AFTER_MS);
    }
    const forget = client.canStream ? undefined : client.onStreamingReady(() => void follow());
    if (client.canStream) void follow();
    return () => {
      isLeft = true;
      forget?.();
      clearTimeout(again);
      subscription?.unsubscribe();
    };
  }, []);
}
