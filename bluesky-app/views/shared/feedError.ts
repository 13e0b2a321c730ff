import { html } from "lit-html";
import { linkToProfile } from "../../core/navigation.ts";
import type { Requests } from "../../dataLayer/requests.ts";
import { describeOutage, requestErrorTemplate } from "../../ui/controls/loadError.ts";

/**
 * For the posts of a feed. `creator` is whom to tell of a fault: the timeline and lists have nobody's server behind
 * them. Null when nothing has failed.
 */
export function feedErrorTemplate(
  requests: Requests,
  feedUri: string,
  creator: { did: string; handle: string } | null | undefined,
): unknown {
  const requestId = `loadNextFeedPage-${feedUri}`;
  // In an outage the feed's owner was never asked.
  if (!creator || describeOutage(requests.statusStore.$statuses.get(requestId).error)) {
    return requestErrorTemplate(requests, requestId, "The posts could not be loaded.");
  }
  return requestErrorTemplate(
    requests,
    requestId,
    html`An issue occurred when contacting the feed server.<br />Please let the feed owner know about this issue.`,
    { actions: html`<a class="rounded-button quiet-button" href=${linkToProfile(creator)}>View profile</a>` },
  );
}
