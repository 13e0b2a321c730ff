/*
 * Shows a ready list of profiles in a bottom sheet. The exported function merges the list into the
 * options and opens the modal with them as props; rendering then passes those props on to the
 * shared profile feed.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { profileFeedTemplate } from "../templates/profileFeed.ts";
import { Modal, type ModalRenderContext } from "./modal.ts";

type ProfileFeedOptions = Parameters<typeof profileFeedTemplate>[0];

export interface ProfileListOptions
  extends Pick<
    ProfileFeedOptions,
    "isAuthenticated" | "currentUserDid" | "profileInteractionHandler" | "pluginService"
  > {
  title?: string;
}

interface ProfileListProps extends ProfileListOptions {
  profiles: ProfileFeedOptions["profiles"];
}

class ProfileListModal extends Modal<ProfileListProps> {
  override get className(): string {
    return "bottom-sheet text-modal profile-list-modal";
  }

  override get scrollContainerSelector(): string {
    // Has to name the class of the element around the feed in render.
    return ".profile-list-modal-body";
  }

  override render({ props }: ModalRenderContext<ProfileListProps, void>): TemplateResult {
    // The title belongs to the dialog, which has no heading when it is empty; the other props go
    // to the feed template as they came.
    const { title, ...list } = props;
    return html`<div class="modal-dialog-content">
      ${title ? html`<h2 class="modal-dialog-title">${title}</h2>` : nothing}
      <div class="profile-list-modal-body sheet-scroll-region">
        ${profileFeedTemplate({ ...list, hasMore: false, skeletonCount: 0, emptyMessage: "No one to show" })}
      </div>
    </div>`;
  }
}

/** Shows a complete list of profiles; nothing more is loaded. */
export async function profileListModal(
  profiles: ProfileFeedOptions["profiles"],
  options: ProfileListOptions,
): Promise<void> {
  await ProfileListModal.open({ ...options, profiles });
}
