/*
 * Opens one sheet at a time for its owner: `open` waits for the given function to create the
 * sheet, shows it, and accepts the next call only after the sheet has reported its closing or the
 * creation has failed.
 */
import { showToast } from "../core/page/toasts.ts";
import type { SheetElement } from "../ui/sheets/sheet-element.ts";

/** Opens a sheet whose code comes when it is first wanted. Two quick presses open one. */
export class SheetOpener {
  readonly #name: string;
  readonly #failureText: string;
  #isBusy = false;

  constructor(name: string, failureText: string) {
    this.#name = name;
    this.#failureText = failureText;
  }

  async open(create: () => Promise<SheetElement>): Promise<void> {
    if (this.#isBusy) {
      console.warn(`${this.#name} already open`);
      return;
    }
    // Must precede the await, during which a second press can arrive.
    this.#isBusy = true;
    let sheet: SheetElement;
    try {
      sheet = await create();
    } catch (error) {
      this.#isBusy = false;
      console.error(this.#failureText, error);
      showToast(this.#failureText, { style: "error" });
      // The failure ends here; the caller's promise completes normally.
      return;
    }
    sheet.addEventListener("dialog-closed", () => {
      sheet.remove();
      this.#isBusy = false;
    });
    document.body.append(sheet);
    sheet.open();
  }
}
