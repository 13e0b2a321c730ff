import { noop } from "../../core/utils.ts";
import type { MessageToFrame, MessageToWorker } from "../protocol.ts";
import { isRecord, readText } from "../readers.ts";

export const SANDBOX_URL = "/plugin-sandbox.html";

const STARTED = "sandbox-started";
/** On the plugin's own first line, so that its errors name the right ones. */
const TELL_START = `self.postMessage({ type: "${STARTED}" });`;

/**
 * A worker whose scripts have no origin, no storage and no network: it lives in a hidden frame that may run scripts
 * and nothing else. Removing the frame ends it, even while it hangs.
 */
export class SandboxedWorker extends EventTarget {
  readonly frame: HTMLIFrameElement;
  #setLoaded: () => void = noop;
  /** The worker runs or can't, which takes a while on a busy machine; then the plugin has to answer for itself. */
  readonly whenLoaded = new Promise<void>((resolve) => {
    this.#setLoaded = resolve;
  });
  readonly #onWindowMessage = ({ source, data }: MessageEvent<unknown>) => {
    if (source === null || source !== this.frame.contentWindow || !isRecord(data)) return;
    if (data.type === "fromWorker") {
      if (isRecord(data.payload) && data.payload.type === STARTED) this.#setLoaded();
      else this.dispatchEvent(new MessageEvent("message", { data: data.payload }));
    } else if (data.type === "workerError" || (data.type === "sandbox-ready" && data.error)) {
      // A script that can't be parsed never says that it has started.
      this.#setLoaded();
      this.dispatchEvent(new ErrorEvent("error", { message: readText(data.error) }));
    }
  };

  constructor(workerSource: string, { sandboxUrl = SANDBOX_URL }: { sandboxUrl?: string } = {}) {
    super();
    const frame = document.createElement("iframe");
    this.frame = frame;
    // Before the address: a frame keeps the rights that it had when it began to load.
    frame.setAttribute("sandbox", "allow-scripts");
    frame.setAttribute("aria-hidden", "true");
    frame.style.display = "none";
    frame.src = sandboxUrl;
    window.addEventListener("message", this.#onWindowMessage);
    frame.addEventListener(
      "load",
      () => this.#send({ type: "init", workerSource: TELL_START + workerSource }),
      { once: true },
    );
    document.body.append(frame);
  }

  #send(message: MessageToFrame): void {
    // The frame has no origin that could be named. Once removed it has no window either.
    this.frame.contentWindow?.postMessage(message, "*");
  }

  postMessage(payload: MessageToWorker): void {
    this.#send({ type: "send", payload });
  }

  terminate(): void {
    window.removeEventListener("message", this.#onWindowMessage);
    this.frame.remove();
  }
}
