import { html, nothing } from "lit-html";
import type { Requests } from "../../dataLayer/requests.ts";
import { linkToProfile } from "../../navigation.ts";
import { describeOutage, requestErrorTemplate } from "../../templates/loadError.ts";

/** For posts that come from a feed of somebody's making; `creator` is whom to tell. Null when nothing has failed. */
export function feedErrorTemplate(
  requests: Requests,
  feedUri: string,
  creator: { did: string; handle: string } | null | undefined,
): unknown {
  const requestId = `loadNextFeedPage-${feedUri}`;
  if (describeOutage(requests.statusStore.$statuses.get(requestId).error)) {
    // The feed's owner was never asked.
    return requestErrorTemplate(requests, requestId, "The posts could not be loaded.");
  }
  return requestErrorTemplate(
    requests,
    requestId,
    html`An issue occurred when contacting the feed server.<br />Please let the feed owner know about this issue.`,
    {
      actions: creator
        ? html`<a class="rounded-button quiet-button" href=${linkToProfile(creator)}>View profile</a>`
        : nothing,
    },
  );
}
