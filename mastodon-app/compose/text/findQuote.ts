import { clientApi } from "../../core/api/clients.ts";
import { supportsNativeQuote } from "../../core/api/features.ts";
import { unfurlMastodonLinkQueued } from "../../core/links/unfurlQueue.ts";
import type { StoredStatus } from "../../core/state/states.ts";
import { getStatus } from "../../core/state/statuses.ts";
import { getPostFacts, getQuoteOffer } from "../../reading/post/postFacts.ts";
import type { ComposeForm } from "../form/ComposeForm.ts";

/** A post that could be quoted in place of the link to it. */
export interface FoundQuote {
  status: StoredStatus;
  instance: string;
  /** As it was pasted */
  url: string;
}

export const canQuoteStatus = (post: StoredStatus): boolean =>
  getQuoteOffer(post, getPostFacts(post))?.isAllowed ?? false;

/** Whether the post can have a quote as it stands now. */
export function canHaveQuote(form: ComposeForm): boolean {
  const { mediaAttachments, poll, visibility } = form.state;
  return (
    supportsNativeQuote() &&
    !form.request.editStatus &&
    mediaAttachments.length === 0 &&
    !poll &&
    visibility !== "direct"
  );
}

/** Looks whether a pasted link leads to a post that can be quoted. That takes seconds, in which the form may change. */
export async function findQuote(form: ComposeForm, url: string): Promise<FoundQuote | undefined> {
  if (!canHaveQuote(form) || !/^https?:\/\/\S+$/i.test(url)) return undefined;
  const { instance } = clientApi();
  const found = await unfurlMastodonLinkQueued(instance, url).catch(() => undefined);
  // Only the user's own server can quote, and it knows posts by its own ids.
  if (!found || found.instance !== instance || !canHaveQuote(form)) return undefined;
  const status = getStatus(found.id, instance);
  if (!status || status.id === form.activeQuote?.id || !canQuoteStatus(status)) return undefined;
  return { status, instance, url };
}
