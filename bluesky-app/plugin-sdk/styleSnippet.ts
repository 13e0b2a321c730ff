import { noop } from "../core/utils/device.ts";
import { hostCall, uuid } from "./runtime.ts";

/** Style rules for the whole client, until they are removed. */
export class StyleSnippet {
  readonly #snippetId = uuid.create();
  #isRemoved = false;
  /** Settles when the rules are in place, and fails when the client refuses them. */
  readonly ready: Promise<void>;

  constructor(cssText: string) {
    this.ready = Promise.resolve().then(() => this.#apply(cssText));
    // A plugin need not wait for it.
    this.ready.catch(noop);
  }

  remove(): void {
    if (this.#isRemoved) return;
    this.#isRemoved = true;
    hostCall("removeStyleSnippet", { snippetId: this.#snippetId }).catch(noop);
  }

  async #apply(cssText: string): Promise<void> {
    if (!this.#isRemoved) await hostCall("applyStyleSnippet", { snippetId: this.#snippetId, cssText });
  }
}
