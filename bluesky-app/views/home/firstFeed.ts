import { FEED_PAGE_SIZE, FOLLOWING_FEED_URI } from "../../core/config.ts";
import { untrack } from "../../core/signals.ts";
import { wait } from "../../core/utils.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";

export const PAGE_OPTIONS = { limit: FEED_PAGE_SIZE + 1 };
const PATIENCE_MS = 1000;

/**
 * Where the page's head has asked for the timeline already, its first posts are there in a moment: drawing placeholders
 * before them would only hold them up.
 */
export async function waitForFirstFeed({ derived, requests }: DataLayer): Promise<void> {
  const selectedUri = untrack(() => derived.$selectedFeedUri.get()) ?? FOLLOWING_FEED_URI;
  const isComing = window.location.pathname === "/" && Boolean(globalThis.earlyAnswers?.size);
  if (!isComing || selectedUri !== FOLLOWING_FEED_URI) return;
  const load = requests.loadNextFeedPage({ type: "timeline", uri: selectedUri }, PAGE_OPTIONS);
  // The screen itself says what is wrong.
  await Promise.race([load.catch(() => {}), wait(PATIENCE_MS)]);
}
