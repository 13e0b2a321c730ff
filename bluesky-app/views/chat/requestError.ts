/*
 * Chooses what a chat screen shows for a failed request: an "InvalidConvo" refusal gets a fixed
 * not-found text without the error, anything else the caller's message along with the error.
 */
import type { TemplateResult } from "lit-html";
import { ApiError } from "../../network/api.ts";
import { loadErrorTemplate } from "../../ui/controls/loadError.ts";

export const isUnknownConvoError = (error: unknown): boolean =>
  error instanceof ApiError && error.data?.error === "InvalidConvo";

/** Stands in place of a conversation that could not be loaded. */
export function convoErrorTemplate(error: unknown, message: string): TemplateResult {
  return isUnknownConvoError(error)
    ? loadErrorTemplate("Conversation not found", { heading: "Not Found" })
    : loadErrorTemplate(message, { error });
}
