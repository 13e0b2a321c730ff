import { buildGifExternal } from "../../../dataLayer/posting/embedHelpers.ts";
import {
  isFileTooLarge,
  type NewThread,
  type ThreadForm,
  type ThreadPostInput,
} from "../../../dataLayer/posting/postCreator.ts";
import { SubjectGoneError } from "../../../dataLayer/posting/subjects.ts";
import { ApiError, getServerMessage, isPassing, isUnanswered, SignedOutError } from "../../../network/api.ts";
import { confirmModal } from "../../../ui/modals/confirmModal.ts";
import { offerSignIn } from "../../../ui/modals/signInAgain.ts";
import { loadGates } from "./accountGates.ts";
import { findHeldDraft, type PublishedDraft } from "./publishedDraft.ts";
import { keepTries } from "./sentTries.ts";
// Modules first asked for while the network is away stay missing until the page is loaded anew.
import "./publishing.ts";
import type { PostView } from "../../../core/wire.ts";
import type { Composer } from "./composer.ts";
import type { HeldDraft, ThreadGates } from "./composition.ts";
import type { ComposerMedia } from "./media.ts";
import { explainExcess, type PostState, postHasContent } from "./postState.ts";

export interface SendPostDetail extends ThreadGates {
  posts: NewThread["posts"];
  langs: NewThread["langs"];
  /** The same at every try, whatever the thread says by then. */
  form: ThreadForm;
  /** Writes down what the form knows, beside the draft that the thread is kept in. */
  keepTries: () => Promise<void>;
  replyTo: PostView | null;
  replyRoot: PostView | null;
  /** The draft that the thread makes superfluous once it is sent, as it is by then. */
  readonly draft: PublishedDraft | null;
  signal: AbortSignal;
  successCallback: (result?: unknown) => void;
  /** Not called when the send was aborted. */
  errorCallback: (error: unknown) => void;
  /** Called last, whatever the outcome. */
  settledCallback: () => void;
}

/** Servers drop files that no post has named for a while. */
const isMediaGone = (error: unknown): boolean =>
  error instanceof ApiError && error.data?.error === "BlobNotFound";

export function getSendErrorMessage(error: unknown): string {
  if (isMediaGone(error)) return "The server no longer has the media of your post. Please send it again.";
  if (isFileTooLarge(error)) return "Your server doesn't take pictures or videos as large as these.";
  if (error instanceof ApiError) {
    if (error.status >= 500) {
      return "The server appears to be experiencing issues. Please try again in a few moments.";
    }
    const message = getServerMessage(error);
    if (message?.includes("not locate record")) return "The post you are replying to has been deleted.";
    if (message) return message;
  }
  if (error instanceof SignedOutError || error instanceof SubjectGoneError) return error.message;
  if (error instanceof TypeError || isUnanswered(error)) {
    return "Unable to connect. Please check your internet connection and try again.";
  }
  return "Failed to send post. Please try again.";
}

function toThreadPostInput(post: PostState): ThreadPostInput {
  const { text, images, video, gif, external, quotedRecord, labels } = post;
  return {
    postText: text,
    images,
    video,
    external: gif ? buildGifExternal(gif) : external,
    quotedRecord,
    labels,
  };
}

interface Attempt {
  controller: AbortController;
  /** What had been edited when it began. */
  editCount: number;
  /** From here on the thread can arrive although it is cancelled. */
  isHandedOver: boolean;
  /** The thread is written and the composer on its way out, still saying that it sends. */
  isClosing: boolean;
}

/** Hands the finished thread over, and follows what becomes of it. */
export class Sending {
  readonly #composer: Composer;
  readonly #host: EventTarget;
  readonly #media: ComposerMedia;
  /** The attempt that has not settled yet. */
  #attempt: Attempt | null = null;

  constructor(composer: Composer, host: EventTarget, media: ComposerMedia) {
    this.#composer = composer;
    this.#host = host;
    this.#media = media;
  }

  get #composition() {
    return this.#composer.composition;
  }

  /** Empty posts at the end are dropped unasked; null when the user wants to keep one in between. */
  async _buildPostsForSend(): Promise<readonly PostState[] | null> {
    const { posts } = this.#composition;
    const taken = posts.slice(0, posts.findLastIndex(postHasContent) + 1);
    if (taken.length === 0) return posts.slice(0, 1);
    if (taken.every(postHasContent)) return taken;
    const isConfirmed = await confirmModal(
      "Some posts in your thread are empty. Would you like to skip them and post the rest?",
      { title: "Skip empty posts?", confirmButtonText: "Skip and post" },
    );
    return isConfirmed ? this.#composition.posts.filter(postHasContent) : null;
  }

  /** Shows what would keep the thread from being taken, and where. */
  #hasExcess(): boolean {
    const { posts, $activePostIndex, $errorMessage } = this.#composition;
    const index = posts.findIndex((post) => explainExcess(post) !== null);
    const post = posts[index];
    if (!post) return false;
    $activePostIndex.set(index);
    $errorMessage.set(explainExcess(post));
    this.#composer.focusActivePost();
    return true;
  }

  /** Files lie on the device that a draft comes from: its text alone may not be what the user wants to say. */
  async #confirmMissing(): Promise<boolean> {
    const { posts } = this.#composition;
    const missing = [
      posts.some(({ unrestoredImages }) => unrestoredImages) && "pictures",
      posts.some(({ unrestoredVideo }) => unrestoredVideo) && "video",
      posts.some(({ unrestoredQuote }) => unrestoredQuote) && "quote",
    ].filter((kind) => kind !== false);
    if (missing.length === 0) return true;
    const what = missing.join(" and ");
    return confirmModal(`This draft's ${what} can't be loaded on this device. The draft itself stays.`, {
      title: `Post without the ${what}?`,
      confirmButtonText: "Post without",
    });
  }

  /** Whoever went on with the draft on another device may have posted it there. */
  async #confirmDraft(held: HeldDraft | null, signal: AbortSignal): Promise<boolean> {
    const composition = this.#composition;
    if (composition.draft && !held) {
      return confirmModal("This draft has been posted, deleted or changed on another device since.", {
        title: "Post it all the same?",
        confirmButtonText: "Post",
        signal,
      });
    }
    // What was saved without an answer goes with the thread, too.
    if (held) composition.markSaved(held.id, held.draft);
    return true;
  }

  async send(): Promise<void> {
    const composition = this.#composition;
    if (composition.isSendBlocked() || this.#hasExcess() || !(await this.#confirmMissing())) return;
    const posts = await this._buildPostsForSend();
    if (!posts || composition.isSendBlocked()) return;
    const attempt: Attempt = {
      controller: new AbortController(),
      editCount: composition.editCount,
      isHandedOver: false,
      isClosing: false,
    };
    this.#attempt = attempt;
    composition.$errorMessage.set(null);
    composition.$isSending.set(true);
    const { signal } = attempt.controller;
    try {
      const [gates, held] = await Promise.all([loadGates(this.#composer), findHeldDraft(this.#composer)]);
      const isWanted = !signal.aborted && (await this.#confirmDraft(held, signal));
      if (signal.aborted) return;
      if (isWanted) {
        this.#handOver(attempt, posts, gates);
        return;
      }
      this.#onSettled(attempt);
      this.#composer.focusActivePost();
    } catch (error) {
      console.error("Could not load who may reply", error);
      this.#onError(attempt, error);
      this.#onSettled(attempt);
    }
  }

  #handOver(attempt: Attempt, posts: readonly PostState[], gates: ThreadGates): void {
    attempt.isHandedOver = true;
    const composition = this.#composition;
    const { replyTo, replyRoot } = this.#composer;
    const getPublishedDraft = () => this.#getPublishedDraft(attempt);
    const detail: SendPostDetail = {
      posts: posts.map(toThreadPostInput),
      langs: composition.draft?.draft.langs,
      form: composition.form,
      keepTries: () => keepTries(this.#composer),
      replyTo,
      replyRoot,
      ...gates,
      get draft() {
        return getPublishedDraft();
      },
      signal: attempt.controller.signal,
      successCallback: () => this.#onSuccess(attempt),
      errorCallback: (error) => this.#onError(attempt, error),
      settledCallback: () => this.#onSettled(attempt),
    };
    this.#host.dispatchEvent(new CustomEvent("send-post", { detail }));
  }

  /** The user had cancelled, too late, and has saved what was written since. */
  #isDraftAhead({ editCount }: Attempt): boolean {
    return this.#composition.savedEditCount > editCount;
  }

  /** A draft that names media or a quote which aren't here is the only thing that still knows of them. */
  #getPublishedDraft(attempt: Attempt): PublishedDraft | null {
    const { draft, posts, $isSavingDraft } = this.#composition;
    const isIncomplete = posts.some(
      (post) => post.unrestoredImages || post.unrestoredVideo || post.unrestoredQuote,
    );
    // What becomes of a draft that is being saved is decided after that.
    if (!draft || isIncomplete || this.#isDraftAhead(attempt) || $isSavingDraft.get()) return null;
    return { draftId: draft.id, localRefs: [...draft.localRefs], content: draft.draft };
  }

  #onSuccess(attempt: Attempt): void {
    const { draft, editCount, $filesBeingRead } = this.#composition;
    if (editCount !== attempt.editCount || $filesBeingRead.get().size > 0) {
      // The user had cancelled, too late, and has written on since: that is not part of what was sent.
      this.#composition.beginAnew();
      if (this.#isDraftAhead(attempt)) this.#composition.$draft.set(draft);
      return;
    }
    attempt.isClosing = true;
    this.#composition.publication.abort();
    void this.#composer.close();
  }

  #onError(attempt: Attempt, error: unknown): void {
    if (this.#attempt !== attempt) return;
    const { tries } = this.#composition.form;
    if (isMediaGone(error)) this.#media.uploadVideosAgain();
    this.#composition.isSendUnconfirmed ||= isPassing(error) && tries.some((sent) => !sent.isConfirmed);
    if (this.#composition.$isCancellingSend.get()) return;
    this.#composition.$isSending.set(false);
    this.#composition.$errorMessage.set(getSendErrorMessage(error));
    this.#composer.focusActivePost();
    offerSignIn(error);
  }

  #onSettled(attempt: Attempt): void {
    if (this.#attempt !== attempt) return;
    this.#attempt = null;
    this.#composition.$isCancellingSend.set(false);
    if (!attempt.isClosing) this.#composition.$isSending.set(false);
  }

  /** Once the thread is being written, it can no longer be stopped. */
  _cancelSend(): void {
    const attempt = this.#attempt;
    if (!attempt) return;
    attempt.controller.abort();
    this.#composition.$isSending.set(false);
    if (attempt.isHandedOver) this.#composition.$isCancellingSend.set(true);
    else this.#attempt = null;
  }

  /** Without a composer nobody waits for the thread. */
  dispose(): void {
    this.#attempt?.controller.abort();
  }
}
