import { html, nothing, type TemplateResult } from "lit-html";
import { linkToProfile } from "../../navigation.ts";
import { loadErrorTemplate } from "./loadError.ts";

/** For posts that come from a feed of somebody's making; `creator` is whom to tell. */
export function feedErrorTemplate(
  creator: { did: string; handle: string } | null | undefined,
): TemplateResult {
  return loadErrorTemplate(
    html`An issue occurred when contacting the feed server.<br />Please let the feed owner know about this issue.`,
    {
      actions: creator
        ? html`<a class="rounded-button quiet-button" href=${linkToProfile(creator)}>View profile</a>`
        : nothing,
    },
  );
}
