import { loadForPress } from "../../core/utils.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import { SheetOpener } from "../sheetOpener.ts";

export { createChatErrorToastMessage } from "./new-chat-dialog/errorToasts.ts";

/** Lets the user begin a chat with one person or with several. */
export class NewChatService {
  readonly dataLayer: DataLayer;
  readonly groupChatsEnabled: boolean;
  readonly #opener = new SheetOpener("New chat dialog", "Failed to open new chat");

  constructor(dataLayer: DataLayer, { groupChatsEnabled }: { groupChatsEnabled: boolean }) {
    this.dataLayer = dataLayer;
    this.groupChatsEnabled = groupChatsEnabled;
  }

  openNewChatDialog(): Promise<void> {
    return this.#opener.open(async () => {
      const components = await loadForPress(() => import("./new-chat-dialog.ts"));
      const dialog = new components.NewChatDialog();
      dialog.dataLayer = this.dataLayer;
      dialog.groupChatsEnabled = this.groupChatsEnabled;
      return dialog;
    });
  }
}
