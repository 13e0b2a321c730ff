/*
 * Opens the three dialogs for lists: creating one, editing its details and managing its members.
 * Each loads its dialog's code on demand, checks that the holder is still in the page and that no
 * such dialog is open, then attaches listeners before opening. The create and edit dialogs send
 * their data in an event and get the outcome back through the callbacks in it. The member dialog
 * is given the data layer and reports that something changed.
 */
import { showToast } from "../../core/page/toasts.ts";
import { loadForPress } from "../../core/utils.ts";
import type { ListView } from "../../core/wire.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import type { ListCreateDetail } from "../../dialogs/lists/create-list-dialog.ts";
import type { ListSaveDetail } from "../../dialogs/lists/edit-list-details-dialog.ts";
import { getNewest } from "../shared/newest.ts";

/**
 * Used by the catch around each opener, so the user gets an answer to the press when the dialog's
 * code cannot be fetched. The error itself goes to the console.
 */
function reportMissingDialog(error: unknown): void {
  console.error("[lists] could not open the dialog", error);
  showToast("This could not be opened. Please try again.", { style: "error" });
}

/** Describes a new list. */
export async function openListCreator(
  holder: Element,
  {
    create,
    onCreated,
  }: {
    create: (listData: ListCreateDetail["listData"]) => Promise<ListView>;
    /**
     * Called after the list exists, and only while the holder is still in the page.
     */
    onCreated: (list: ListView) => unknown;
  },
): Promise<void> {
  try {
    const { CreateListDialog } = await loadForPress(
      () => import("../../dialogs/lists/create-list-dialog.ts"),
    );
    // The import takes time. Meanwhile the user may have left, or a second press may have opened
    // the dialog first. The search covers the document because this dialog is attached to the
    // body.
    if (!holder.isConnected || document.querySelector("create-list-dialog")) return;
    const dialog = new CreateListDialog();
    // Failure goes to errorCallback and ends there, so neither the toast nor successCallback
    // follows. The dialog decides what to do with the input.
    const save = async ({ listData, successCallback, errorCallback }: ListCreateDetail) => {
      let list: ListView;
      try {
        list = await create(listData);
      } catch (error) {
        errorCallback(error);
        return;
      }
      showToast("List created", { style: "success" });
      successCallback();
      // The dialog outlives the page it was opened from. A list finished after the user has left
      // is still announced by the toast, but does not pull them away to it.
      if (holder.isConnected) onCreated(list);
    };
    dialog.addEventListener("list-create", (event) => {
      void save((event as CustomEvent<ListCreateDetail>).detail);
    });
    // Closing has to take the element out of the document, or the check above would find it and
    // refuse to open another.
    dialog.addEventListener("create-list-closed", () => dialog.remove());
    // Not in the page: what was typed outlives it.
    document.body.append(dialog);
    dialog.open();
  } catch (error) {
    reportMissingDialog(error);
  }
}

export async function openListEditor(
  holder: Element,
  list: ListView,
  { mutations, requests, derived }: Pick<DataLayer, "mutations" | "requests" | "derived">,
): Promise<void> {
  try {
    const { EditListDetailsDialog } = await loadForPress(
      () => import("../../dialogs/lists/edit-list-details-dialog.ts"),
    );
    if (!holder.isConnected || document.querySelector("edit-list-details-dialog")) return;
    const dialog = new EditListDetailsDialog();
    const save = async ({ listUpdates, successCallback, errorCallback }: ListSaveDetail) => {
      try {
        await mutations.updateList(list, listUpdates);
      } catch (error) {
        errorCallback(error);
        return;
      }
      showToast("List updated");
      successCallback();
    };
    // The event carries both callbacks in its detail, which is how save reports back without a
    // reference to the dialog.
    dialog.addEventListener("list-save", (event) => {
      void save((event as CustomEvent<ListSaveDetail>).detail);
    });
    dialog.addEventListener("edit-list-details-closed", () => dialog.remove());
    document.body.append(dialog);
    // Opens at once with the copy at hand, marked as not the newest, so the user need not wait for
    // the request. The second setList below hands over the result of getNewest.
    dialog.setList(list, { isNewest: false });
    dialog.open();
    const newest = await getNewest(list, {
      load: () => requests.loadList(list.uri),
      read: () => derived.$lists.get(list.uri),
    });
    dialog.setList(newest);
  } catch (error) {
    reportMissingDialog(error);
  }
}

/** Puts people on the list and takes them off. */
export async function openMemberManager(
  holder: Element,
  list: ListView,
  { dataLayer, onChange, onClose }: { dataLayer: DataLayer; onChange: () => unknown; onClose: () => unknown },
): Promise<void> {
  try {
    const { ManageListMembersDialog } = await loadForPress(
      () => import("../../dialogs/lists/manage-list-members-dialog.ts"),
    );
    // Searches the holder and not the document, because this dialog is appended to the holder and
    // so goes when the holder goes.
    if (!holder.isConnected || holder.querySelector("manage-list-members-dialog")) return;
    const dialog = new ManageListMembersDialog();
    dialog.dataLayer = dataLayer;
    dialog.list = list;
    dialog.addEventListener("members-changed", onChange);
    // The caller is told before the element is removed, so its onClose still runs with the dialog
    // in place.
    dialog.addEventListener("dialog-closed", () => {
      onClose();
      dialog.remove();
    });
    holder.append(dialog);
    dialog.open();
  } catch (error) {
    reportMissingDialog(error);
  }
}
