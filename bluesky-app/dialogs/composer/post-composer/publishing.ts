/*
 * Sends a finished thread through the data layer and reports the outcome. On success a toast
 * appears, the draft is cleaned up and the composer's callback runs; on failure the error goes to
 * the composer and on to the caller. The settled callback ends every path.
 */
import { html, nothing } from "lit-html";
import { linkToPostFromUri } from "../../../core/navigation.ts";
import { showToast } from "../../../core/page/toasts.ts";
import type { DataLayer } from "../../../dataLayer/dataLayer.ts";
import { deletePublishedDraft } from "./publishedDraft.ts";
import type { SendPostDetail } from "./sending.ts";

export type SentThread = Awaited<ReturnType<DataLayer["mutations"]["createThread"]>>;

function getSuccessText({ posts, replyTo }: SendPostDetail): string {
  if (posts.length > 1) return "Your posts were sent";
  return replyTo ? "Your reply was sent" : "Your post was sent";
}

/** Writes what a composer hands over, and tells it and the user how that went. Gives nothing when the user has cancelled. */
export async function publishThread(
  dataLayer: DataLayer,
  detail: SendPostDetail,
): Promise<SentThread | undefined> {
  try {
    const thread = await dataLayer.mutations.createThread(detail);
    reportSuccess(dataLayer, detail, thread);
    return thread;
  } catch (error) {
    // A cancelled send is no failure: errorCallback is skipped, but settledCallback below still
    // runs.
    if (error instanceof Error && error.name === "AbortError") return undefined;
    console.error("Failed to send", error);
    detail.errorCallback(error);
    throw error;
  } finally {
    detail.settledCallback();
  }
}

function reportSuccess(dataLayer: DataLayer, detail: SendPostDetail, thread: SentThread): void {
  // Without a first address the toast simply has no link.
  const [firstUri] = thread.uris;
  const link = firstUri ? html`<a href=${linkToPostFromUri(firstUri)}>View</a>` : nothing;
  showToast(html`<div class="toast-with-link">${getSuccessText(detail)} ${link}</div>`, {
    style: "success",
  });
  // The draft is worked out from the composer's state when it is read, so this comes before
  // successCallback, which may begin a new composition.
  if (detail.draft) deletePublishedDraft(dataLayer, detail.draft);
  detail.successCallback(thread);
}
