import { html, nothing, type TemplateResult } from "lit-html";
import type { RequestTracker } from "../../dataLayer/requestTracker.ts";
import { ApiError, explainSuspension, explainWayOut, isUnanswered } from "../../network/api.ts";

export interface LoadErrorOptions {
  heading?: string;
  actions?: unknown;
  /** Why it failed, for what can be said about that. */
  error?: unknown;
  /** Draws the whole page anew unless told otherwise. */
  onRetry?: () => unknown;
  isRetrying?: boolean;
}

/** Null when the server itself has refused, for a reason that lies in the request. */
export function describeOutage(error: unknown): string | null {
  const wayOut = explainWayOut(error);
  if (wayOut) return wayOut;
  // Of somebody else's account the network says the same with another status.
  if (error instanceof ApiError && error.status === 401) return explainSuspension(error);
  if (!isUnanswered(error)) return null;
  return navigator.onLine
    ? "The server can't be reached right now."
    : "You're offline. This goes on by itself once you're back online.";
}

/** Stands where content could not be loaded. */
export function loadErrorTemplate(
  message: unknown,
  {
    heading,
    actions,
    error,
    onRetry = () => window.router.redraw(),
    isRetrying = false,
  }: LoadErrorOptions = {},
): TemplateResult {
  const outage = describeOutage(error);
  return html`<div class="empty-state" role="alert">
    ${heading ? html`<h2>${heading}</h2>` : nothing}
    <p>${message}</p>
    ${outage && !String(message).includes(outage) ? html`<p>${outage}</p>` : nothing}
    ${actions}
    <button type="button" class="rounded-button" ?disabled=${isRetrying} @click=${() => onRetry()}>
      Try again${isRetrying ? html` <span class="spinner" aria-hidden="true"></span>` : nothing}
    </button>
  </div>`;
}

/** Says what is wrong at the end of a list that could not go on, or in place of one that could not begin. */
export function requestErrorTemplate(
  requests: Pick<RequestTracker, "statusStore" | "tryAgain">,
  requestId: string,
  message: unknown,
  options: LoadErrorOptions = {},
): TemplateResult | null {
  const { error, loading } = requests.statusStore.$statuses.get(requestId);
  if (!error) return null;
  return loadErrorTemplate(message, {
    error,
    onRetry: () => requests.tryAgain(requestId),
    isRetrying: loading,
    ...options,
  });
}
