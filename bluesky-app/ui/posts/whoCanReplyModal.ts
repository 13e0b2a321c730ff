import { html, nothing, type TemplateResult } from "lit-html";
import { formatHandle, getThreadgateAllowSettings, type ThreadgateRule } from "../../core/dataHelpers.ts";
import { linkToProfile } from "../../core/navigation.ts";
import type { PostView } from "../../core/wire.ts";
import { Modal, type ModalRenderContext } from "../modals/modal.ts";
import { modalContentTemplate } from "../modals/modalContent.ts";

function ruleTemplate(rule: ThreadgateRule, post: PostView): unknown {
  const author = html`<a href=${linkToProfile(post.author)}>${formatHandle(post.author)}</a>`;
  switch (rule.type) {
    case "mention":
      return "mentioned users";
    case "followers":
      return html`users following ${author}`;
    case "following":
      return html`users followed by ${author}`;
    case "list":
      return rule.list ? `${rule.list.name} members` : "list members";
    default:
      return nothing;
  }
}

function separatorAfter(position: number, count: number): string {
  if (position === count - 1) return " ";
  return position === count - 2 ? ", and " : ", ";
}

function threadgateRuleTemplate(post: PostView): unknown {
  const settings = getThreadgateAllowSettings(post);
  if (!Array.isArray(settings)) {
    return settings.type === "everybody"
      ? "Everybody can reply to this post."
      : "Replies to this post are disabled.";
  }
  if (settings.some(({ type }) => type === "unknown")) {
    return "This post has an unknown type of threadgate on it. Your app may be out of date.";
  }
  return html`Only
  ${settings.map((rule, position) => [ruleTemplate(rule, post), separatorAfter(position, settings.length)])}can reply.`;
}

/** Tells in full who may reply to a post and quote it. */
export class WhoCanReplyModal extends Modal<{ post: PostView }> {
  override render({
    dismiss,
    props: { post },
  }: ModalRenderContext<{ post: PostView }, void>): TemplateResult {
    return modalContentTemplate({
      title: "Who can interact with this post?",
      message: html`<p>${threadgateRuleTemplate(post)}</p>
        ${
          post.viewer?.embeddingDisabled ? html`<p>No one but the author can quote this post.</p>` : nothing
        }`,
      buttons: html`<button type="button" class="rounded-button primary-button" @click=${() => void dismiss()}>OK</button>`,
    });
  }
}
