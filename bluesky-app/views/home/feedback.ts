import { showToast } from "../../core/page/toasts.ts";
import { raf } from "../../core/utils.ts";
import type { PostView } from "../../core/wire.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import type { HydratedPinnedItem } from "../../dataLayer/derived.ts";
import { getProxyOf } from "./seenPosts.ts";

/** What a reader tells a feed of one of its posts. */
interface Feedback {
  post: PostView;
  feedContext: string | null;
  item: HydratedPinnedItem;
  mutations: DataLayer["mutations"];
}

function reportFailedFeedback(error: unknown): void {
  console.warn("Could not send feedback", error);
  showToast("Failed to send feedback", { style: "error" });
}

export function handleShowMore({ post, feedContext, item, mutations }: Feedback): void {
  mutations
    .sendShowMoreInteraction(post.uri, item.uri, feedContext, getProxyOf(item))
    .then(() => showToast("Feedback sent to feed operator"), reportFailedFeedback);
}

export async function handleShowLess(
  root: HTMLElement,
  { post, feedContext, item, mutations }: Feedback,
): Promise<void> {
  mutations
    .sendShowLessInteraction(post.uri, item.uri, feedContext, getProxyOf(item))
    .catch(reportFailedFeedback);
  // Drawn in the next frame, after the change has reached the screen's effect.
  await raf();
  await raf();
  const selector = `.feed-item[data-feed-generator-uri="${CSS.escape(item.uri)}"] .feed-feedback-message[data-post-uri="${CSS.escape(post.uri)}"]`;
  const message = root.querySelector(selector);
  if (!message) return;
  const { top, bottom } = message.getBoundingClientRect();
  if (top >= window.innerHeight || bottom <= 0) message.scrollIntoView({ block: "center" });
}
