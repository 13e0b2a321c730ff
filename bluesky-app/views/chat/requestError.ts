import { html, type TemplateResult } from "lit-html";
import { ApiError } from "../../api.ts";
import { loadErrorTemplate } from "../shared/loadError.ts";

export const isUnknownConvoError = (error: unknown): boolean =>
  error instanceof ApiError && error.data?.error === "InvalidConvo";

const loggedErrors = new WeakSet<object>();

/** Stands in place of a conversation that could not be loaded. */
export function convoErrorTemplate(error: unknown, message: string): TemplateResult {
  if (isUnknownConvoError(error)) {
    return html`<div class="empty-state" role="alert">
      <h2>Not Found</h2>
      <p>Conversation not found</p>
      <button type="button" class="rounded-button" @click=${() => window.location.reload()}>Try again</button>
    </div>`;
  }
  // A screen is drawn many times over the same failure.
  if (typeof error === "object" && error !== null && !loggedErrors.has(error)) {
    loggedErrors.add(error);
    console.error("[chat] could not load", error);
  }
  return loadErrorTemplate(message);
}
