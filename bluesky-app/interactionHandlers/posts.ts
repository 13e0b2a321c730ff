/*
 * Turns a user's actions on a post into a question where one is needed, a haptic for some of them,
 * one mutation and a toast. The writes go through runWrite, directly or by way of the mute and
 * block helpers, so a refused write does not reject here: it is told to the user and, where a
 * method returns a boolean, answered with false. The composer and the report dialog are reached
 * through services that may be null, in which case those actions do nothing.
 */
import { trashCanIconTemplate } from "../core/icons.ts";
import { hapticsImpactMedium, type Operations } from "../core/utils.ts";
import type { PostView, Profile } from "../core/wire.ts";
import type { DataLayer } from "../dataLayer/dataLayer.ts";
import type { PostComposerService } from "../dialogs/composer/postComposerService.ts";
import type { ReportService } from "../dialogs/reports/reportService.ts";
import type { PostActions } from "../ui/drawing/collaborators.ts";
import { confirmModal } from "../ui/modals/confirmModal.ts";
import { blockAccount, muteAccount } from "./muteAndBlock.ts";
import { runWrite } from "./writeAction.ts";

/** What a user does with a post: each action asks where it has to, writes once and reports. */
export class PostInteractionHandler implements PostActions {
  readonly #dataLayer: DataLayer;
  readonly #postComposerService: PostComposerService | null;
  readonly #reportService: Operations<ReportService> | null;

  constructor(
    dataLayer: DataLayer,
    postComposerService: PostComposerService | null,
    reportService: Operations<ReportService> | null,
  ) {
    this.#dataLayer = dataLayer;
    this.#postComposerService = postComposerService;
    this.#reportService = reportService;
  }

  async handleLike(post: PostView, doLike: boolean): Promise<void> {
    const { mutations } = this.#dataLayer;
    // Felt before the write starts, so the user does not wait for the server; it is not taken back
    // if the write fails. Removing a like is not felt.
    if (doLike) hapticsImpactMedium();
    // No success text is given, so a like that works shows no toast.
    await runWrite(() => (doLike ? mutations.addLike(post) : mutations.removeLike(post)), {
      failure: doLike ? "Failed to like post" : "Failed to unlike post",
    });
  }

  async handleRepost(post: PostView, doRepost: boolean): Promise<void> {
    const { mutations } = this.#dataLayer;
    if (doRepost) hapticsImpactMedium();
    await runWrite(() => (doRepost ? mutations.createRepost(post) : mutations.deleteRepost(post)), {
      failure: doRepost ? "Failed to repost post" : "Failed to delete repost",
    });
  }

  async handleBookmark(post: PostView, doBookmark: boolean): Promise<void> {
    const { mutations } = this.#dataLayer;
    // The two directions differ in more than their texts: saving is felt and gets the success
    // style, while removing shows the bin as its icon.
    if (doBookmark) {
      hapticsImpactMedium();
      await runWrite(() => mutations.addBookmark(post), {
        success: "Post saved",
        successOptions: { style: "success" },
        failure: "Failed to bookmark post",
      });
    } else {
      await runWrite(() => mutations.removeBookmark(post), {
        success: "Removed from saved posts",
        successOptions: { iconTemplate: trashCanIconTemplate },
        failure: "Failed to remove bookmark",
      });
    }
  }

  /**
   * True only when the post was really deleted. A declined question and a failed write both give
   * false, so a caller can take the post off the screen on true alone.
   */
  async handleDeletePost(post: PostView): Promise<boolean> {
    const isSure = await confirmModal("If you remove this post, you won't be able to recover it.", {
      title: "Delete this post?",
      confirmButtonText: "Delete",
      confirmButtonStyle: "danger",
    });
    if (!isSure) return false;
    // Runs only after the yes, so a declined question leaves no request and no toast.
    return runWrite(() => this.#dataLayer.mutations.deletePost(post), {
      success: "Post deleted",
      failure: "Failed to delete post",
    });
  }

  async handlePinPost(post: PostView, doPin: boolean): Promise<void> {
    const { mutations } = this.#dataLayer;
    if (doPin) {
      hapticsImpactMedium();
      await runWrite(() => mutations.pinPost(post), {
        success: "Post pinned to your profile",
        successOptions: { style: "success" },
        failure: "Failed to pin post",
      });
    } else {
      // Without success options the toast is shown in its default style, and unpinning is not
      // felt.
      await runWrite(() => mutations.unpinPost(post), {
        success: "Post unpinned",
        failure: "Failed to unpin post",
      });
    }
  }

  /**
   * Answers like a deletion, with true only after a confirmed and completed write, but its
   * question has no danger style.
   */
  async handleHidePost(post: PostView): Promise<boolean> {
    const isSure = await confirmModal("This post will be hidden from feeds and threads.", {
      title: "Hide this post?",
      confirmButtonText: "Hide",
    });
    if (!isSure) return false;
    return runWrite(() => this.#dataLayer.mutations.hidePost(post), {
      success: "Post hidden",
      failure: "Failed to hide post",
    });
  }

  async handleMuteAuthor(profile: Profile, doMute: boolean): Promise<void> {
    await muteAccount(this.#dataLayer, profile, doMute);
  }

  /**
   * Passes the answer on, where muting drops it. isFelt is left out, so a block started from a
   * post gives no haptic.
   */
  handleBlockAuthor(profile: Profile, doBlock: boolean): Promise<boolean> {
    return blockAccount(this.#dataLayer, profile, doBlock);
  }

  async handleQuotePost(post: PostView): Promise<void> {
    // With no composer service this completes without doing anything. A failure of the composer is
    // not caught here and reaches the caller.
    await this.#postComposerService?.composeNewPost({ quotedPost: post });
  }

  async handleReport(post: PostView): Promise<void> {
    try {
      // The await has to stay inside the try, or a rejected promise would slip past the catch. A
      // failure is only logged; no toast is shown from here.
      await this.#reportService?.openReportDialog({ subject: post, subjectType: "post" });
    } catch (error) {
      console.error("Could not report the post", error);
    }
  }
}
