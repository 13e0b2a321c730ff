/*
 * Loads the dialog's code when it is first wanted, puts a new dialog into the page and opens it. A
 * busy flag holds from the call until the dialog reports that it was closed, or until loading
 * fails; calls in between only log a warning.
 */
import type { NewChatDialog } from "./components/new-chat-dialog.ts";
import type { DataLayer } from "./dataLayer/dataLayer.ts";
import { showToast } from "./toasts.ts";
import { loadStyledModule } from "./utils.ts";

export { createChatErrorToastMessage } from "./components/new-chat-dialog/errorToasts.ts";

/** Lets the user begin a chat with one person or with several. */
export class NewChatService {
  readonly dataLayer: DataLayer;
  readonly groupChatsEnabled: boolean;
  /** Also taken while the dialog's code is on its way: two quick taps open one. */
  #isBusy = false;

  constructor(dataLayer: DataLayer, { groupChatsEnabled }: { groupChatsEnabled: boolean }) {
    this.dataLayer = dataLayer;
    this.groupChatsEnabled = groupChatsEnabled;
  }

  async openNewChatDialog(): Promise<void> {
    if (this.#isBusy) {
      console.warn("New chat dialog already open");
      return;
    }
    this.#isBusy = true;
    let dialog: NewChatDialog;
    try {
      const components = await loadStyledModule(() => import("./components/new-chat-dialog.ts"));
      dialog = new components.NewChatDialog();
    } catch (error) {
      // No dialog exists that could send dialog-closed, so without this later calls would be
      // turned away.
      this.#isBusy = false;
      console.error("Failed to open the new chat dialog", error);
      showToast("Failed to open new chat", { style: "error" });
      return;
    }
    // Set before the element enters the page, so it has both by the time it is connected and
    // opened.
    dialog.dataLayer = this.dataLayer;
    dialog.groupChatsEnabled = this.groupChatsEnabled;
    dialog.addEventListener("dialog-closed", () => {
      dialog.remove();
      this.#isBusy = false;
    });
    document.body.append(dialog);
    dialog.open();
  }
}
