import { noop } from "../core/utils/device.ts";
import { hostCall, uuid } from "./runtime.ts";
import { VirtualEl } from "./virtualEl.ts";

/** A short message on the screen. It is sent when the code that made it has run, and stays as it was then. */
export class Notice {
  readonly #toastId = uuid.create();
  readonly #timeout: number;
  #isHidden = false;
  noticeEl: VirtualEl;

  /** Without a timeout, in milliseconds, it stays until it is hidden. */
  constructor(message: string, timeout = 0) {
    this.#timeout = timeout;
    this.noticeEl = new VirtualEl("div").addClass("toast").setText(message);
    queueMicrotask(() => this.#show());
  }

  setMessage(message: string): this {
    this.noticeEl.setText(message);
    return this;
  }

  hide(): void {
    if (this.#isHidden) return;
    this.#isHidden = true;
    hostCall("hideToast", { toastId: this.#toastId }).catch(noop);
  }

  #show(): void {
    if (this.#isHidden) return;
    const element = this.noticeEl._serialize();
    hostCall("showToast", { toastId: this.#toastId, element, timeout: this.#timeout }).catch(noop);
  }
}
