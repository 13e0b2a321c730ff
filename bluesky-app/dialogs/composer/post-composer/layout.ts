import { html, nothing, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { MAX_IMAGES } from "../../../core/config.ts";
import {
  alertIconTemplate,
  closeIconTemplate,
  emojiIconTemplate,
  imageIconTemplate,
  plusIconTemplate,
} from "../../../core/icons.ts";
import { classnames, graphemeCount } from "../../../core/utils.ts";
import type { GifObject, PostView } from "../../../core/wire.ts";
import { avatarTemplate } from "../../../ui/people/avatar.ts";
import { postHeaderTextTemplate } from "../../../ui/posts/postHeaderText.ts";
import { richTextTemplate } from "../../../ui/text/richText.ts";
import { getTextLanguage } from "../../../ui/text/textLanguage.ts";
import type { EmojiSelectDetail } from "../../text-input/emoji-picker-dialog.ts";
import type { RichTextInputDetail } from "../../text-input/rich-text-input.ts";
import type { PostComposer } from "../post-composer.ts";
import { counterTemplate } from "./counter.ts";
import { MAX_POST_GRAPHEMES, type PostState } from "./postState.ts";
import { previewsTemplate } from "./previews.ts";

type Markup = TemplateResult | typeof nothing;

/** The whole sheet. While the thread is being sent, it can be read but not changed. */
export function composerTemplate(composer: PostComposer): TemplateResult {
  const { composition, replyTo } = composer;
  const isSending = composition.$isSending.get();
  return html`<div class="composer-sheet" @keydown=${(event: KeyboardEvent) => composer.handleKeydown(event)}>
    ${composition.$isDraggingFiles.get() ? html`<div class="composer-drop-overlay">Drop to add files</div>` : nothing}
    ${topBarTemplate(composer, isSending)} ${errorTemplate(composer)}
    <div class="composer-scroll" ?inert=${isSending}>
      ${replyTo ? replyTargetTemplate(replyTo) : nothing}
      ${repeat(
        composition.posts,
        ({ id }) => id,
        (post, index) => postTemplate(composer, post, index),
      )}
    </div>
    ${toolBarTemplate(composer, isSending)}
  </div>`;
}

function topBarTemplate(composer: PostComposer, isSending: boolean): TemplateResult {
  const { composition, closing } = composer;
  const label = composition.posts.length > 1 ? "Post All" : composer.replyTo ? "Reply" : "Post";
  return html`<header class="composer-top-bar">
    <button type="button" class="rounded-button quiet-button composer-cancel" @click=${() => composer.dismiss()}>
      Cancel
    </button>
    ${
      !composer.replyTo && composition.$draftsEnabled.get()
        ? html`<button
            type="button"
            class="rounded-button quiet-button composer-drafts"
            ?disabled=${closing.isDraftsButtonDisabled()}
            @click=${() => void closing.handleDraftsButtonClick()}
          >
            ${composition.$isSavingDraft.get() ? "Saving..." : "Drafts"}
          </button>`
        : nothing
    }
    <button
      type="button"
      class=${classnames("rounded-button primary-button composer-submit", { "is-pending": isSending })}
      ?disabled=${composition.isSendBlocked()}
      @click=${() => void composer.sending.send()}
    >
      ${isSending ? html`<span>Sending...</span><span class="spinner"></span>` : label}
    </button>
  </header>`;
}

function errorTemplate({ composition: { $errorMessage } }: PostComposer): Markup {
  const message = $errorMessage.get();
  if (!message) return nothing;
  return html`<div class="composer-error inline-error" role="alert">
    ${alertIconTemplate()}<span>${message}</span>
    <button
      type="button"
      class="icon-button"
      aria-label="Dismiss error"
      @click=${() => $errorMessage.set(null)}
    >
      ${closeIconTemplate()}
    </button>
  </div>`;
}

function replyTargetTemplate({ author, record }: PostView): TemplateResult {
  return html`<div class="composer-reply-target">
    ${avatarTemplate({ author, clickAction: "none" })}
    <div>
      ${postHeaderTextTemplate({ author, includeHandle: false, includeTime: false })}
      ${
        record.text
          ? html`<div class="composer-reply-text">
              ${richTextTemplate({ text: record.text, facets: record.facets, truncateUrls: true, lang: getTextLanguage(record.langs) })}
            </div>`
          : nothing
      }
    </div>
  </div>`;
}

function postTemplate(composer: PostComposer, post: PostState, index: number): TemplateResult {
  const { composition, links } = composer;
  const { id } = post;
  const isActive = index === composition.activeIndex;
  const isThread = composition.posts.length > 1;
  const placeholder = index > 0 ? "Write another post" : composer.replyTo ? "Write your reply" : "What's up?";
  const activate = () => composer.handleActivatePost(id);
  return html`<div
    class=${classnames("composer-post", isActive ? "active" : "inactive")}
    data-post-id=${id}
    @focusin=${activate}
    @click=${activate}
    @paste=${{ handleEvent: (event: ClipboardEvent) => composer.handlePaste(id, event), capture: true }}
  >
    ${avatarTemplate({ author: composer.currentUser, clickAction: "none" })}
    <div class="composer-post-content">
      <rich-text-input
        .ownServer=${composer.dataLayer.api}
        placeholder=${placeholder}
        @input=${({ detail }: CustomEvent<RichTextInputDetail>) => links.handleInput(id, detail)}
      ></rich-text-input>
      ${previewsTemplate(post, composer)}
    </div>
    ${
      isActive && isThread
        ? html`<button
            type="button"
            class="icon-button composer-remove-post"
            aria-label="Remove post from thread"
            @click=${() => void composer.handleRemovePost(id)}
          >
            ${closeIconTemplate()}
          </button>`
        : nothing
    }
  </div>`;
}

function toolBarTemplate(composer: PostComposer, isSending: boolean): TemplateResult {
  const post = composer.composition.activePost;
  const hasImages = (post?.images.length ?? 0) > 0;
  const hasOtherMedia = Boolean(post?.video || post?.gif);
  const isFull = hasOtherMedia || post?.images.length === MAX_IMAGES;
  return html`<footer class="composer-tool-bar" ?inert=${isSending}>
    <input
      class="composer-file-input"
      type="file"
      accept="image/*,video/*"
      multiple
      hidden
      @change=${(event: { currentTarget: HTMLInputElement }) => composer.handleMediaSelect(event.currentTarget)}
      @cancel=${(event: Event) => event.stopPropagation()}
    />
    <button
      type="button"
      class="icon-button"
      aria-label="Add images or a video"
      ?disabled=${isFull}
      @click=${() => composer.handleMediaButtonClick()}
    >
      ${imageIconTemplate()}
    </button>
    <button
      type="button"
      class="icon-button"
      aria-label="Select GIF"
      ?disabled=${hasOtherMedia || hasImages || Boolean(post?.external)}
      @click=${() => composer.handleGifButtonClick()}
    >
      <app-icon icon="gif-square-line"></app-icon>
    </button>
    <gif-picker-dialog
      .dataLayer=${composer.dataLayer}
      @gif-selected=${(event: CustomEvent<{ gif: GifObject }>) => composer.media.handleGifSelected(event.detail.gif)}
    ></gif-picker-dialog>
    <button
      type="button"
      class="icon-button"
      aria-label="Open emoji picker"
      @click=${(event: { currentTarget: HTMLElement }) => composer.handleEmojiButtonClick(event.currentTarget)}
    >
      ${emojiIconTemplate()}
    </button>
    <emoji-picker-dialog
      @select=${(event: CustomEvent<EmojiSelectDetail>) => composer.handleEmojiSelect(event.detail.emoji)}
    ></emoji-picker-dialog>
    <span class="composer-tool-bar-end">
      ${counterTemplate(graphemeCount(post?.text ?? ""), MAX_POST_GRAPHEMES)}
      ${
        composer.canAddPost()
          ? html`<button
              type="button"
              class="icon-button composer-add-post"
              aria-label="Add another post"
              @click=${() => composer.handleAddPost()}
            >
              ${plusIconTemplate()}
            </button>`
          : nothing
      }
    </span>
  </footer>`;
}
