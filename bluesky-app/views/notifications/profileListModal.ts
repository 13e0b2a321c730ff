/*
 * Opens a bottom sheet listing profiles that the caller already holds in full. The exported
 * function merges the profiles and the options into one props object and waits on the modal's open
 * call. While drawing, the modal passes each profile through getLatest, so the list shows accounts
 * as they are now and not as they were when the caller collected them.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import type { Profile } from "../../core/wire.ts";
import { Modal, type ModalRenderContext } from "../../ui/modals/modal.ts";
import { profileFeedTemplate } from "../../ui/people/profileFeed.ts";

/**
 * Taken from the template's own first parameter, so the options picked below can't drift from what
 * it accepts.
 */
type ProfileFeedOptions = Parameters<typeof profileFeedTemplate>[0];

export interface ProfileListOptions
  extends Pick<
    ProfileFeedOptions,
    "isAuthenticated" | "currentUserDid" | "profileInteractionHandler" | "pluginService"
  > {
  title?: string;
  /** Gives an account as it is known by now. */
  getLatest: (profile: Profile) => Profile;
}

interface ProfileListProps extends ProfileListOptions {
  profiles: readonly Profile[];
}

class ProfileListModal extends Modal<ProfileListProps> {
  override get className(): string {
    return "bottom-sheet text-modal profile-list-modal";
  }

  override get scrollContainerSelector(): string {
    // Has to name the class that render puts on the wrapper around the list.
    return ".profile-list-modal-body";
  }

  override render({ props }: ModalRenderContext<ProfileListProps, void>): TemplateResult {
    // What remains in list are the options picked from the feed template, which is why it can be
    // spread into that call.
    const { title, profiles, getLatest, ...list } = props;
    return html`<div class="modal-dialog-content">
      ${title ? html`<h2 class="modal-dialog-title">${title}</h2>` : nothing}
      <div class="profile-list-modal-body sheet-scroll-region">
        ${profileFeedTemplate({ ...list, profiles: profiles.map(getLatest), emptyMessage: "No one to show" })}
      </div>
    </div>`;
  }
}

/** Shows a complete list of profiles; nothing more is loaded. */
export async function profileListModal(
  profiles: readonly Profile[],
  options: ProfileListOptions,
): Promise<void> {
  await ProfileListModal.open({ ...options, profiles });
}
