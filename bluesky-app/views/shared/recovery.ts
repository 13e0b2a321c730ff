import { pageEffect } from "../../core/router.ts";
import { untrack } from "../../core/signals.ts";
import type { Requests } from "../../dataLayer/requests.ts";

/** For what follows a load: whoever asked gave up when it failed, and it has come without them since. */
export function onRecovery(
  root: HTMLElement,
  requests: Requests,
  requestId: string,
  proceed: () => Promise<unknown>,
): void {
  const { statusStore } = requests;
  let failures = statusStore.countFailures(requestId);
  let hasFailed = false;
  pageEffect(root, () => {
    const { error, loading } = statusStore.$statuses.get(requestId);
    // A busy device, or a browser tab in the background, draws nothing between a failure and its cure.
    hasFailed ||= Boolean(error) || statusStore.countFailures(requestId) > failures;
    failures = statusStore.countFailures(requestId);
    if (error || loading || !hasFailed) return;
    hasFailed = false;
    untrack(proceed).catch((failure: unknown) => console.warn(`After ${requestId}:`, failure));
  });
}
