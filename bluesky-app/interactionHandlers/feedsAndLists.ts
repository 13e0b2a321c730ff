import { showToast } from "../core/page/toasts.ts";
import { hapticsImpactMedium } from "../core/utils.ts";
import type { ListView } from "../core/wire.ts";
import type { DataLayer } from "../dataLayer/dataLayer.ts";
import { confirmModal } from "../ui/modals/confirmModal.ts";
import { runWrite, showFailedWrite } from "./writeAction.ts";

export class FeedInteractionHandler {
  readonly #dataLayer: DataLayer;

  constructor(dataLayer: DataLayer) {
    this.#dataLayer = dataLayer;
  }

  async handlePinFeed(feedUri: string, doPin: boolean): Promise<void> {
    const { mutations } = this.#dataLayer;
    if (doPin) hapticsImpactMedium();
    await runWrite(() => (doPin ? mutations.pinFeed(feedUri) : mutations.unpinFeed(feedUri)), {
      success: doPin ? "Feed pinned" : "Feed unpinned",
      failure: doPin ? "Failed to pin feed" : "Failed to unpin feed",
    });
  }
}

export class ListInteractionHandler {
  readonly #dataLayer: DataLayer;

  constructor(dataLayer: DataLayer) {
    this.#dataLayer = dataLayer;
  }

  async handlePinList(listUri: string, doPin: boolean): Promise<void> {
    const { mutations } = this.#dataLayer;
    if (doPin) hapticsImpactMedium();
    await runWrite(() => (doPin ? mutations.pinList(listUri) : mutations.unpinList(listUri)), {
      success: doPin ? "List pinned" : "List unpinned",
      failure: doPin ? "Failed to pin list" : "Failed to unpin list",
    });
  }

  async handleMuteList(list: ListView): Promise<void> {
    const isSure = await confirmModal(
      "The users on this list will be muted for you. Their posts won't appear in your feeds. Muting is private.",
      { title: "Mute these accounts?", confirmButtonText: "Mute" },
    );
    if (!isSure) return;
    hapticsImpactMedium();
    await runWrite(() => this.#dataLayer.mutations.muteModList(list), {
      success: "List muted",
      failure: "Failed to mute list",
    });
  }

  async handleUnmuteList(list: ListView): Promise<void> {
    await runWrite(() => this.#dataLayer.mutations.unmuteModList(list), {
      success: "List unmuted",
      failure: "Failed to unmute list",
    });
  }

  async handleBlockList(list: ListView): Promise<void> {
    const isSure = await confirmModal(
      "The users on this list will be blocked. They won't be able to interact with you, and you won't see their content. Blocking is public.",
      { title: "Block these accounts?", confirmButtonText: "Block", confirmButtonStyle: "danger" },
    );
    if (!isSure) return;
    hapticsImpactMedium();
    await runWrite(() => this.#dataLayer.mutations.blockModList(list), {
      success: "List blocked",
      failure: "Failed to block list",
    });
  }

  async handleUnblockList(list: ListView): Promise<void> {
    await runWrite(() => this.#dataLayer.mutations.unblockModList(list), {
      success: "List unblocked",
      failure: "Failed to unblock list",
    });
  }

  /** True once the list is gone; the sheet stays open while it is being deleted and after a failure. */
  handleDeleteList(list: ListView): Promise<boolean> {
    return confirmModal("This list will be permanently deleted. This action cannot be undone.", {
      title: "Delete this list?",
      confirmButtonText: "Delete",
      confirmButtonStyle: "danger",
      pendingText: "Deleting…",
      onConfirm: async () => {
        try {
          await this.#dataLayer.mutations.deleteList(list);
        } catch (error) {
          showFailedWrite("Failed to delete list", error);
          throw error;
        }
        showToast("List deleted");
      },
    });
  }
}
