import { render } from "lit-html";
import { resetScrollOnBlur } from "../../core/page/dialogHelpers.ts";
import type { DragToDismissOptions } from "../../core/page/dragHelpers.ts";
import { showToast } from "../../core/page/toasts.ts";
import { effect } from "../../core/signals.ts";
import { askBeforeLeaving, isComposingKey, keepUnsent } from "../../core/utils.ts";
import type { PostView, Profile } from "../../core/wire.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import type { IdentityResolver } from "../../network/atproto.ts";
import type { PostPlugins } from "../../ui/drawing/collaborators.ts";
import { confirmModal } from "../../ui/modals/confirmModal.ts";
import { DragAndDropObserver } from "./dragAndDropObserver.ts";
import "../../ui/controls/app-icon.ts";
import type { EmojiPickerDialog } from "../text-input/emoji-picker-dialog.ts";
import "../text-input/emoji-picker-dialog.ts";
import type { GifPickerDialog } from "./gif-picker-dialog.ts";
import "./gif-picker-dialog.ts";
import { Closing } from "./post-composer/closing.ts";
import type { Composer } from "./post-composer/composer.ts";
import { Composition } from "./post-composer/composition.ts";
import { ADD_FILES_AGAIN, DraftRestoring } from "./post-composer/draftRestoring.ts";
import { DraftSaving } from "./post-composer/draftSaving.ts";
import { dropKeptFiles, fromKeptPost, type KeptThread, keepThread } from "./post-composer/keptThread.ts";
import { composerTemplate } from "./post-composer/layout.ts";
import { LinkEmbeds } from "./post-composer/linkEmbeds.ts";
import { ComposerMedia } from "./post-composer/media.ts";
import {
  createPostState,
  type PostState,
  postHasContent,
  type QuotedView,
} from "./post-composer/postState.ts";
import { Sending } from "./post-composer/sending.ts";
import "../text-input/rich-text-input.ts";
import { SheetElement } from "../../ui/sheets/sheet-element.ts";
import type { RichTextInput } from "../text-input/rich-text-input.ts";

export type { SendPostDetail } from "./post-composer/sending.ts";

/** The sheet in which one post or a thread is written. Used for one composition; its creator sets the members first. */
export class PostComposer extends SheetElement implements Composer {
  declare dataLayer: DataLayer;
  declare identityResolver: IdentityResolver;
  declare currentUser: Profile;
  pluginService: PostPlugins | null = null;
  replyTo: PostView | null = null;
  replyRoot: PostView | null = null;
  protected readonly closingEvent = "post-composer-closed";

  readonly composition = new Composition();
  readonly links = new LinkEmbeds(this);
  readonly media = new ComposerMedia(this);
  readonly sending = new Sending(this, this, this.media);
  readonly saving = new DraftSaving(this);
  readonly restoring = new DraftRestoring(this, this.media, this.links);
  readonly closing = new Closing(this, this.sending, this.saving, this.restoring);
  #isClosing = false;
  #emojiPosition: number | null = null;
  #listeners = new AbortController();
  #dropObserver: DragAndDropObserver | null = null;

  get quotedRecord(): QuotedView | null {
    return this.composition.posts[0]?.quotedRecord ?? null;
  }
  set quotedRecord(quotedRecord: QuotedView | null) {
    const [first] = this.composition.posts;
    if (first) this.composition.patchPost(first.id, { quotedRecord });
  }
  get draftsEnabled(): boolean {
    return this.composition.$draftsEnabled.get();
  }
  set draftsEnabled(isEnabled: boolean) {
    this.composition.$draftsEnabled.set(isEnabled);
  }

  override disconnectedCallback(): void {
    super.disconnectedCallback();
    if (this.isConnected) return;
    this.#stopListening();
    this.sending.dispose();
    this.composition.dispose();
    if (this.#isClosing) dropKeptFiles(this.composition);
  }

  // Opening and closing

  /** To be called within the tap that asked for it: later, some phones keep their keyboard down. */
  override open(): void {
    const wasOpen = this.dialog.open;
    super.open();
    if (wasOpen) return;
    this.#findField(this.composition.posts[0])?.focus({ preventScroll: true });
    // The thread itself stays where it was scrolled to.
    resetScrollOnBlur(this.dialog, this.dialog);
    this.#dropObserver = new DragAndDropObserver(window, {
      onDragStart: () => this.composition.$isDraggingFiles.set(true),
      onDragEnd: () => this.composition.$isDraggingFiles.set(false),
      onDrop: (files) => this.#addMediaToActivePost(files),
    });
    const { signal } = this.#listeners;
    // The page itself can be left, too.
    const letPageGo = askBeforeLeaving(() => this.closing.wouldLeavingLoseWork());
    const stopKeeping = effect(() => keepThread(this), { runWhenHidden: true });
    for (const stop of [letPageGo, stopKeeping]) signal.addEventListener("abort", stop);
    this.addEventListener(this.closingEvent, () => this.#stopListening(), { signal });
  }

  override close(): Promise<void> {
    this.#isClosing = true;
    return super.close();
  }

  #stopListening(): void {
    this.#listeners.abort();
    keepUnsent("thread", null);
    this.#dropObserver?.disconnect();
    this.#dropObserver = null;
  }

  hasContent(): boolean {
    return this.composition.hasContent();
  }

  /** Resolves to true when nothing that is written would be lost, or the user agrees to lose it. */
  confirmClose(): Promise<boolean> {
    return this.closing.confirmClose();
  }

  override dismiss(): void {
    void this.#closeIfConfirmed();
  }

  async #closeIfConfirmed(): Promise<void> {
    if (await this.confirmClose()) await this.close();
  }

  /** Browsers let a page hold back only so many requests to close: the next one closes the dialog unasked. */
  protected override isReopened(): boolean {
    if (this.#isClosing || !this.closing.hasSomethingToLose()) return false;
    this.dialog.showModal();
    this.focusActivePost();
    this.dismiss();
    return true;
  }

  protected override getDragOptions(): Partial<DragToDismissOptions> {
    return {
      confirmDismiss: () => this.confirmClose(),
      onDismiss: () => void this.close(),
      scrollContainer: this.dialog.querySelector(".composer-scroll"),
      dragHandle: this.dialog.querySelector(".composer-top-bar"),
      ignoreTouchTarget: (touched) =>
        touched.closest("button, textarea, [contenteditable], gif-picker-dialog") !== null,
      disableWhenKeyboardOpen: true,
    };
  }

  /** What plugins suggest to begin with; too late once there is anything of the user's own. */
  applyComposerInit({ text, cursor }: { text: string | null; cursor: number | null }): void {
    const { isDirty, draft, $isSavingDraft } = this.composition;
    if (isDirty || draft || $isSavingDraft.get() || this.composition.isSendUnsettled()) return;
    const field = this.#findField(this.composition.activePost);
    if (text !== null) field?.setText(text);
    if (cursor !== null) field?.setCursor(cursor);
  }

  /** Goes on with what stood here when an earlier page was ended. */
  takeBack({ posts, hadFiles, draft, unconfirmedDrafts = [], gates, tries }: KeptThread): void {
    if (hadFiles) showToast(ADD_FILES_AGAIN, { style: "warning" });
    if (gates) this.composition.gates = gates;
    this.composition.form = { tries };
    if (draft) this.composition.markSaved(draft.id, draft.draft);
    this.composition.unconfirmedDrafts = unconfirmedDrafts;
    this.composition.isSendUnconfirmed = tries.some((sent) => !sent.isConfirmed);
    this.composition.markEdited();
    this.composition.setPosts(posts.map(fromKeptPost));
    this.drawTexts();
    this.focusActivePost();
    this.links.resumeLoading();
    void this.restoring.bringBackRest();
  }

  // The thread

  #findField(post: PostState | undefined): RichTextInput | null {
    return post ? this.dialog.querySelector(`[data-post-id="${post.id}"] rich-text-input`) : null;
  }

  focusActivePost(): void {
    // What has just been enabled again takes the keyboard only once it is drawn so.
    this.draw();
    this.#findField(this.composition.activePost)?.focus();
  }

  drawTexts(): void {
    this.draw();
    this.composition.isWritingTexts = true;
    for (const post of this.composition.posts) {
      const field = this.#findField(post);
      if (field && field.text !== post.text) field.setText(post.text);
    }
    this.composition.isWritingTexts = false;
  }

  revealMedia(postId: string): void {
    this.draw();
    const added = ":is(.image-previews, .video-preview, .gif-preview)";
    this.dialog.querySelector(`[data-post-id="${postId}"] ${added}`)?.scrollIntoView({ block: "nearest" });
  }

  handleActivatePost(postId: string): void {
    const index = this.composition.posts.findIndex(({ id }) => id === postId);
    if (index !== -1) this.composition.$activePostIndex.set(index);
  }

  canAddPost(): boolean {
    const { posts, activeIndex } = this.composition;
    return posts.slice(activeIndex, activeIndex + 2).every(postHasContent);
  }

  handleAddPost(): void {
    if (!this.canAddPost()) return;
    const { posts, activeIndex } = this.composition;
    this.composition.markEdited();
    this.composition.setPosts(posts.toSpliced(activeIndex + 1, 0, createPostState()), activeIndex + 1);
    this.drawTexts();
    this.focusActivePost();
  }

  async handleRemovePost(postId: string): Promise<void> {
    const post = this.composition.getPost(postId);
    if (!post || this.composition.posts.length < 2) return;
    const isConfirmed =
      !postHasContent(post) ||
      (await confirmModal("Are you sure you'd like to delete this post from the thread?", {
        title: "Delete post?",
        confirmButtonText: "Delete",
        confirmButtonStyle: "danger-subtle",
      }));
    const { posts } = this.composition;
    const index = posts.findIndex(({ id }) => id === postId);
    if (!isConfirmed || index === -1 || posts.length < 2) return;
    this.composition.markEdited();
    this.composition.setPosts(posts.toSpliced(index, 1), Math.max(0, index - 1));
    this.drawTexts();
    this.#findField(this.composition.activePost)?.focus({ preventScroll: true });
  }

  // Tools, which act on the active post

  #addMediaToActivePost(files: readonly File[]): void {
    const { activePost } = this.composition;
    if (activePost && !this.composition.$isSending.get()) void this.media.addMediaFiles(activePost.id, files);
  }

  handleMediaButtonClick(): void {
    this.dialog.querySelector<HTMLInputElement>(".composer-file-input")?.click();
  }

  handleMediaSelect(input: HTMLInputElement): void {
    const files = [...(input.files ?? [])];
    // So that the same file can be chosen again.
    input.value = "";
    this.#addMediaToActivePost(files);
  }

  handlePaste(postId: string, event: ClipboardEvent): void {
    const { clipboardData: data } = event;
    // Office programs put a picture of the text beside it. With a copied picture some browsers give its address, but
    // no words that are formatted.
    const formatted = new DOMParser().parseFromString(data?.getData("text/html") ?? "", "text/html");
    const isText = data?.getData("text/plain") && formatted.body.textContent.trim();
    const files = [...(data?.files ?? [])];
    if (isText || files.length === 0) return;
    event.preventDefault();
    void this.media.addMediaFiles(postId, files);
  }

  handleGifButtonClick(): void {
    this.dialog.querySelector<GifPickerDialog>("gif-picker-dialog")?.open();
  }

  get #emojiPicker(): EmojiPickerDialog | null {
    return this.dialog.querySelector("emoji-picker-dialog");
  }

  handleEmojiButtonClick(button: HTMLElement): void {
    if (this.#emojiPicker?.isOpen) {
      this.#emojiPicker.close();
      return;
    }
    this.#emojiPosition = this.#findField(this.composition.activePost)?.getCursor() ?? null;
    this.#emojiPicker?.open(button);
  }

  /** The picker goes first: while it is open, the field can't take the focus. */
  handleEmojiSelect(emoji: string): void {
    this.#emojiPicker?.close();
    const field = this.#findField(this.composition.activePost);
    field?.insertText(emoji, this.#emojiPosition ?? undefined);
    field?.focus();
    this.#emojiPosition = null;
  }

  handleKeydown(event: KeyboardEvent): void {
    if (event.key !== "Enter" || !(event.ctrlKey || event.metaKey) || isComposingKey(event)) return;
    // The picker lies over the post, which may not be finished.
    if (event.target instanceof Element && event.target.closest("gif-picker-dialog")) return;
    event.preventDefault();
    // A key that is held may have been pressed in another window.
    if (this.hasContent() && !event.repeat) void this.sending.send();
  }

  protected draw(): void {
    this.dialog.classList.add("bottom-sheet-fullscreen", "no-handle", "composer");
    this.dialog.setAttribute("aria-label", this.replyTo ? "Write a reply" : "Write a post");
    render(composerTemplate(this), this.dialog);
  }
}
PostComposer.register();
