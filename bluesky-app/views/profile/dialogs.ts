/*
 * Opens the profile editor and the add-to-lists dialog. Each one's code is imported on demand, and
 * the document is checked afterwards, since things may have changed during the wait. The dialogs
 * hang on the body and remove themselves when closed.
 */
import { showToast } from "../../core/page/toasts.ts";
import { loadForPress } from "../../core/utils.ts";
import type { Profile } from "../../core/wire.ts";
import type { ProfileSaveDetail } from "../../dialogs/forms/edit-profile-dialog.ts";
import type { ViewContext } from "../../viewContext.ts";
import { getNewest } from "../shared/newest.ts";

/** Edits the reader's own profile. */
export async function openProfileEditor(
  holder: Element,
  profile: Profile,
  { dataLayer }: Pick<ViewContext, "dataLayer">,
): Promise<void> {
  const { EditProfileDialog } = await loadForPress(
    () => import("../../dialogs/forms/edit-profile-dialog.ts"),
  );
  // A second press during the import also gets here; it finds the first dialog and stops. So does
  // a press whose page has gone.
  if (!holder.isConnected || document.querySelector("edit-profile-dialog")) return;
  const dialog = new EditProfileDialog();
  // Reports back to the dialog through its callbacks. A failed update returns early, so neither
  // the toast nor the success callback follows.
  const save = async ({ profileUpdates, successCallback, errorCallback }: ProfileSaveDetail) => {
    try {
      await dataLayer.mutations.updateProfile(profile, profileUpdates);
    } catch (error) {
      errorCallback(error);
      return;
    }
    showToast("Profile updated");
    successCallback();
  };
  dialog.addEventListener("profile-save", (event) => {
    void save((event as CustomEvent<ProfileSaveDetail>).detail);
  });
  dialog.addEventListener("edit-profile-closed", () => dialog.remove());
  // Not in the page: what was typed outlives it.
  document.body.append(dialog);
  // Opens at once with the profile at hand, marked as not the newest; the fresh copy replaces it
  // below.
  dialog.setProfile(profile, { isNewest: false });
  dialog.open();
  const newest = await getNewest(profile, {
    load: () => dataLayer.requests.loadDetailedProfile(profile.did),
    read: () => dataLayer.derived.$hydratedDetailedProfiles.get(profile.did),
  });
  dialog.setProfile(newest);
}

export async function openAddToLists(
  profile: Profile,
  { dataLayer, interactionHandlers }: Pick<ViewContext, "dataLayer" | "interactionHandlers">,
): Promise<void> {
  const { AddToListsDialog } = await loadForPress(() => import("../../dialogs/lists/add-to-lists-dialog.ts"));
  // Checked after the import, with no await between here and the append, so two quick presses
  // cannot add two dialogs.
  if (document.querySelector("add-to-lists-dialog")) return;
  const dialog = new AddToListsDialog();
  dialog.profile = profile;
  dialog.dataLayer = dataLayer;
  dialog.profileInteractionHandler = interactionHandlers.profileInteractionHandler;
  dialog.addEventListener("dialog-closed", () => dialog.remove());
  document.body.append(dialog);
  dialog.open();
}
