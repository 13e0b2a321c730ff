import type { ComposerAnswer, ComposerOperation } from "../plugins/protocol.ts";

/** What the plugin does to the text that the post composer starts with. */
export class Composer {
  readonly #ops: ComposerOperation[] = [];
  #cursor: number | null = null;

  setText(text: string): this {
    return this.#add("set", text);
  }

  appendText(text: string): this {
    return this.#add("append", text);
  }

  prependText(text: string): this {
    return this.#add("prepend", text);
  }

  /** Counted in characters of the text that all plugins together have made. */
  setCursor(index: number): this {
    this.#cursor = index;
    return this;
  }

  #add(op: ComposerOperation["op"], text: string): this {
    this.#ops.push({ op, text: String(text) });
    return this;
  }

  _serialize(): ComposerAnswer {
    return { ops: this.#ops, cursor: this.#cursor };
  }
}
