import { confirmModal } from "../modals/confirmModal.ts";
import { SheetElement } from "./sheet-element.ts";

/** A sheet that asks before it throws away what was entered. */
export abstract class AskingSheet extends SheetElement {
  protected abstract readonly discardQuestion: { title: string; message: string };
  /** Until its closing has been asked for and agreed to. */
  protected isMeantOpen = false;
  #question: Promise<boolean> | null = null;

  protected abstract hasSomethingToLose(): boolean;
  /** Whether it is to be shown again when the platform has closed it. */
  protected isNeeded(): boolean {
    return this.hasSomethingToLose();
  }

  override open(): void {
    this.isMeantOpen = true;
    super.open();
  }

  override close(): Promise<void> {
    this.isMeantOpen = false;
    return super.close();
  }

  /** One question at a time. */
  confirmClose(): Promise<boolean> {
    if (!this.hasSomethingToLose()) return Promise.resolve(true);
    const { title, message } = this.discardQuestion;
    this.#question ??= confirmModal(message, {
      title,
      confirmButtonStyle: "danger",
      confirmButtonText: "Discard",
    }).finally(() => {
      // One Escape can close the question and the sheet below it: that is one answer, not a reason to ask again.
      setTimeout(() => {
        this.#question = null;
      });
    });
    return this.#question;
  }

  protected override dismiss(): void {
    void this.#closeIfConfirmed();
  }

  async #closeIfConfirmed(): Promise<void> {
    if (await this.confirmClose()) await this.close();
  }

  /** The platform closes a dialog at a second Escape or back gesture, whatever was made of the first. */
  protected override isReopened(): boolean {
    if (!this.isMeantOpen || !this.isNeeded()) return false;
    this.dialog.showModal();
    this.dismiss();
    return true;
  }
}
