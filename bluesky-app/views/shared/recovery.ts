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
  let hasFailed = false;
  pageEffect(root, () => {
    const { error, loading } = requests.statusStore.$statuses.get(requestId);
    if (error || loading || !hasFailed) {
      hasFailed ||= Boolean(error);
      return;
    }
    hasFailed = false;
    untrack(proceed).catch((failure: unknown) => console.warn(`After ${requestId}:`, failure));
  });
}
