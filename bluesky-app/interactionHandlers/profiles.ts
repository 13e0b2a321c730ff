/*
 * Carries out what a user does with an account: follow, mute, block, list membership, labeler
 * subscription, post notifications and reports. Most writes go through runWrite and do not reject;
 * list changes do, because their sheet has to know. Post notifications take a longer path: a sheet
 * is opened with what is known, refreshed from the server in the background, and its save event
 * leads to the write, whose outcome is handed back through the callbacks in that event.
 */
import { formatHandle, getDisplayName } from "../core/dataHelpers.ts";
import { showToast } from "../core/page/toasts.ts";
import { untrack } from "../core/signals.ts";
import { hapticsImpactMedium, type Operations } from "../core/utils.ts";
import type { LabelerView, ListView, Profile } from "../core/wire.ts";
import type { DataLayer } from "../dataLayer/dataLayer.ts";
import {
  PostNotificationsDialog,
  type SaveSubscriptionDetail,
} from "../dialogs/people/post-notifications-dialog.ts";
import type { ReportService } from "../dialogs/reports/reportService.ts";
import { explainFailure } from "../network/api.ts";
import { confirmModal } from "../ui/modals/confirmModal.ts";
import { blockAccount, muteAccount } from "./muteAndBlock.ts";
import { runWrite, showFailedWrite } from "./writeAction.ts";

/** What a user does with an account. */
export class ProfileInteractionHandler {
  readonly #dataLayer: DataLayer;
  readonly #reportService: Operations<ReportService> | null;
  /**
   * Set from the moment the sheet is created until its dialog-closed event, so that at most one is
   * open for each handler.
   */
  #openNotificationsDialog: PostNotificationsDialog | null = null;

  constructor(dataLayer: DataLayer, reportService: Operations<ReportService> | null) {
    this.#dataLayer = dataLayer;
    this.#reportService = reportService;
  }

  async handleFollow(profile: Profile, doFollow: boolean): Promise<void> {
    const { mutations } = this.#dataLayer;
    const name = getDisplayName(profile);
    if (doFollow) {
      hapticsImpactMedium();
    } else {
      const options = { title: "Unfollow?", confirmButtonText: "Unfollow" };
      // Following is felt and written at once, while unfollowing asks first and ends here without
      // a write or toast when declined.
      if (!(await confirmModal(`Are you sure you want to unfollow ${name}?`, options))) return;
    }
    await runWrite(() => (doFollow ? mutations.followProfile(profile) : mutations.unfollowProfile(profile)), {
      success: doFollow ? `Following ${name}` : `No longer following ${name}`,
      failure: doFollow ? "Failed to follow account" : "Failed to unfollow account",
    });
  }

  async handleMute(profile: Profile, doMute: boolean): Promise<void> {
    await muteAccount(this.#dataLayer, profile, doMute);
  }

  async handleBlock(profile: Profile, doBlock: boolean): Promise<void> {
    // The answer is dropped, so a caller cannot tell a declined block from a completed or failed
    // one.
    await blockAccount(this.#dataLayer, profile, doBlock, { isFelt: true });
  }

  /** Fails after its toast, so that the sheet of lists can put its box back. */
  async handleAddToList(profile: Profile, list: ListView): Promise<void> {
    await this.#changeMembership(
      () => this.#dataLayer.mutations.addProfileToList(profile, list),
      `Added to ${list.name}`,
      "Failed to add to list",
    );
  }

  /**
   * Removal needs the uri of the membership itself, besides the account and the list.
   */
  async handleRemoveFromList(profile: Profile, list: ListView, membershipUri: string): Promise<void> {
    await this.#changeMembership(
      () => this.#dataLayer.mutations.removeProfileFromList(profile, list, membershipUri),
      `Removed from ${list.name}`,
      "Failed to remove from list",
    );
  }

  /**
   * Stands in for runWrite where the caller needs the failure: the toast is the same, but the
   * error is thrown on.
   */
  async #changeMembership(write: () => Promise<unknown>, success: string, failure: string): Promise<void> {
    try {
      await write();
    } catch (error) {
      showFailedWrite(failure, error);
      // Without this the promise would resolve, and the sheet would take the refused change as
      // done.
      throw error;
    }
    showToast(success, { style: "success" });
  }

  async handleSubscribe(profile: Profile, doSubscribe: boolean, labelerInfo: LabelerView): Promise<void> {
    const { mutations } = this.#dataLayer;
    if (doSubscribe) hapticsImpactMedium();
    const write = () =>
      doSubscribe ? mutations.subscribeLabeler(profile, labelerInfo) : mutations.unsubscribeLabeler(profile);
    await runWrite(write, {
      success: doSubscribe ? "Subscribed to labeler" : "Unsubscribed from labeler",
      failure: doSubscribe ? "Failed to subscribe to labeler" : "Failed to unsubscribe from labeler",
    });
  }

  /** Completes when the sheet has closed or the first change is saved. */
  handlePostNotificationSubscription(profile: Profile): Promise<void> {
    // A second call while the sheet is open completes at once, before the first one does and
    // without touching the open sheet.
    if (this.#openNotificationsDialog) return Promise.resolve();
    const dialog = new PostNotificationsDialog();
    this.#openNotificationsDialog = dialog;
    dialog.profile = profile;
    // Null stands for no known subscription.
    dialog.activitySubscription = profile.viewer?.activitySubscription ?? null;
    return new Promise((resolve) => {
      dialog.addEventListener("save-subscription", (event) => {
        const { detail } = event as CustomEvent<SaveSubscriptionDetail>;
        const before = dialog.activitySubscription;
        // Worked out before the write, as the toast depends on what was there earlier. Null and a
        // subscription with both parts off count alike as none.
        const hadSubscription = Boolean(before?.post || before?.reply);
        void this.#saveSubscription(profile, detail, hadSubscription).then((isSaved) => {
          // A failed save leaves the promise pending, so the user can try again or close the
          // sheet.
          if (isSaved) resolve();
        });
      });
      dialog.addEventListener("dialog-closed", () => {
        dialog.remove();
        this.#openNotificationsDialog = null;
        // After a successful save this second resolve has no effect, since a promise settles once;
        // it matters when the sheet is closed without saving.
        resolve();
      });
      document.body.append(dialog);
      dialog.open();
      // Not awaited, so the sheet opens at once with what the profile already says.
      void this.#showNewestSubscription(profile, dialog);
    });
  }

  async #showNewestSubscription({ did }: Profile, dialog: PostNotificationsDialog): Promise<void> {
    const { requests, derived } = this.#dataLayer;
    try {
      await requests.loadDetailedProfile(did);
    } catch (error) {
      console.warn("The sheet shows what was known before", error);
      // A failed load is no failure of the sheet: it stays open with the older values.
      return;
    }
    // Read without tracking, so that code running inside a signal's computation does not come to
    // depend on this profile.
    const newest = untrack(() => derived.$hydratedDetailedProfiles.get(did));
    // A missing profile leaves the sheet as it is, but a profile without a subscription is news
    // and is passed on as null.
    if (newest) dialog.showNewest(newest.viewer?.activitySubscription ?? null);
  }

  /**
   * Answers whether it was saved and does not reject when the write fails. Exactly one of the two
   * callbacks is called for each try, which tells the sheet how it went.
   */
  async #saveSubscription(
    profile: Profile,
    { activitySubscription: wanted, successCallback, errorCallback }: SaveSubscriptionDetail,
    hadSubscription: boolean,
  ): Promise<boolean> {
    hapticsImpactMedium();
    try {
      await this.#dataLayer.mutations.updatePostNotificationSubscription(profile, wanted);
    } catch (error) {
      console.error("Failed to save notification preferences", error);
      showToast("Failed to save notification preferences", { style: "error" });
      // The sheet gets a reason in words, with the second argument as the fallback, besides the
      // general toast.
      errorCallback(explainFailure(error, "An unexpected error occurred."));
      return false;
    }
    let message = "Changes saved";
    // Both off wins over the other cases, even if nothing was on before. From none to posts only,
    // the text speaks of starting; from posts and replies to posts only, hadSubscription is true
    // and it stays at "Changes saved".
    if (!wanted.post && !wanted.reply) {
      message = `You will no longer receive notifications for ${formatHandle(profile)}`;
    } else if (!hadSubscription) {
      message = `You'll start receiving notifications for ${formatHandle(profile)}!`;
    }
    showToast(message, { style: "success" });
    successCallback();
    return true;
  }

  async handleReport(profile: Profile): Promise<void> {
    try {
      // A null service makes this a no-op, and a failure to open the dialog is logged without
      // reaching the caller.
      await this.#reportService?.openReportDialog({ subject: profile, subjectType: "account" });
    } catch (error) {
      console.error("Could not report the account", error);
    }
  }
}
