import { openModals, post, uuid } from "./runtime.ts";
import { VirtualEl } from "./virtualEl.ts";

/** A dialog. `onOpen` fills `titleEl` and `contentEl`, which keep what they hold when it is opened again. */
export class Modal {
  readonly #modalId = uuid.create();
  titleEl = new VirtualEl("h2");
  contentEl = new VirtualEl("div");

  open(): void {
    if (this.#isOpen) return;
    openModals.set(this.#modalId, this);
    try {
      this.onOpen();
      if (this.#isOpen) this.#send("openModal");
    } catch (error) {
      openModals.delete(this.#modalId);
      throw error;
    }
  }

  /** Shows what the two elements hold now. */
  update(): void {
    if (this.#isOpen) this.#send("updateModal");
  }

  close(): void {
    if (!openModals.delete(this.#modalId)) return;
    post({ type: "hostCall", method: "closeModal", args: [{ modalId: this.#modalId }] });
    this.onClose();
  }

  onOpen(): void {}

  /** Runs once for each opening, whoever closes the dialog. */
  onClose(): void {}

  get #isOpen(): boolean {
    return openModals.has(this.#modalId);
  }

  /** Nobody waits for the client's answer, so it gives none. */
  #send(method: "openModal" | "updateModal"): void {
    const title = this.titleEl._serialize();
    const content = this.contentEl._serialize();
    post({ type: "hostCall", method, args: [{ modalId: this.#modalId, title, content }] });
  }
}
