/*
 * Works out which fields change with a new visibility and leaves it to the caller to apply them
 * through the form's `change`.
 */
import type { Visibility } from "../../core/kit/visibility.ts";
import type { ComposeState } from "./ComposeForm.ts";

/** What changes with the visibility: private mentions can't embed a quote, so it becomes a link until they end. */
export function changeVisibility(state: ComposeState, visibility: Visibility): Partial<ComposeState> {
  const { status, quote, quoteLink } = state;
  const isClosed = visibility === "private" || visibility === "direct";
  const changes: Partial<ComposeState> = {
    visibility,
    ...(isClosed && { quoteApprovalPolicy: "nobody" }),
  };
  const url = quote?.url;
  if (visibility === "direct" && quote && !quoteLink) {
    // False as well when the text has the link already or the quote has no address; then nothing
    // is added here, nor removed later.
    const isOwn = Boolean(url) && !status.includes(url ?? "");
    return {
      ...changes,
      quoteLink: { isOwn },
      ...(isOwn && { status: `${status}${status ? "\n" : ""}${url}` }),
    };
  }
  if (visibility !== "direct" && quoteLink) {
    return {
      ...changes,
      quoteLink: null,
      ...(quoteLink.isOwn && url && { status: removeLast(status, url) }),
    };
  }
  return changes;
}

/**
 * The added link was put at the end, hence the last match. "Look", a line break and the link
 * become "Look"; a text without the link stays as it is.
 */
function removeLast(text: string, part: string): string {
  const start = text.lastIndexOf(part);
  return start < 0 ? text : (text.slice(0, start) + text.slice(start + part.length)).replace(/[\r\n]+$/, "");
}
