const segmenter =
  "Segmenter" in Intl ? new Intl.Segmenter(undefined, { granularity: "grapheme" }) : undefined;

/** What people take for single characters: a flag or a letter with its accents is one. */
export const splitGraphemes = (text: string): string[] =>
  segmenter ? Array.from(segmenter.segment(text), ({ segment }) => segment) : [...text];

/** The `maxlength` for a field that holds a text already: one that is too long by now can still be changed. */
export const getRoom = (limit: number, text: string): number => Math.max(limit, splitGraphemes(text).length);

/**
 * `<grapheme-input>` around a text field: its `maxlength` then counts characters as people do, and the length stands in
 * the attribute `current-length`, for a counter beside the field.
 */
export class GraphemeInput extends HTMLElement {
  #control: HTMLInputElement | HTMLTextAreaElement | null = null;
  #limit = 0;

  connectedCallback(): void {
    const control = this.querySelector<HTMLInputElement | HTMLTextAreaElement>("input, textarea");
    const limit = Number(control?.getAttribute("maxlength") ?? this.getAttribute("maxlength"));
    if (!control || !limit) return;
    this.#control = control;
    this.#limit = limit;
    control.removeAttribute("maxlength");
    this.setAttribute("maxlength", String(limit));
    control.addEventListener("input", this.#count);
    control.addEventListener("compositionend", this.#count);
    this.#show(splitGraphemes(control.value).length);
  }

  disconnectedCallback(): void {
    this.#control?.removeEventListener("input", this.#count);
    this.#control?.removeEventListener("compositionend", this.#count);
    this.#control = null;
  }

  /** Lets a text in that is longer than the limit, to be shortened by hand. */
  makeRoom(text: string): void {
    this.#limit = getRoom(this.#limit, text);
    this.setAttribute("maxlength", String(this.#limit));
  }

  readonly #count = (event: Event): void => {
    const control = this.#control;
    // An input method changes its text again before it is done.
    if (!control || (event instanceof InputEvent && event.isComposing)) return;
    const graphemes = splitGraphemes(control.value);
    this.#show(Math.min(graphemes.length, this.#limit));
    if (graphemes.length <= this.#limit) return;
    const caret = control.selectionEnd ?? control.value.length;
    // What is too much came in before the caret; what stood there already stays.
    const before = splitGraphemes(control.value.slice(0, caret)).slice(0, this.#limit - graphemes.length);
    const text = before.join("") + control.value.slice(caret);
    control.value = splitGraphemes(text).slice(0, this.#limit).join("");
    control.setSelectionRange(before.join("").length, before.join("").length);
    control.dispatchEvent(new Event("input", { bubbles: true, cancelable: true, composed: true }));
  };

  #show(length: number): void {
    this.setAttribute("current-length", String(length));
  }
}

if (!customElements.get("grapheme-input")) customElements.define("grapheme-input", GraphemeInput);

declare module "preact" {
  namespace JSX {
    interface IntrinsicElements {
      "grapheme-input": HTMLAttributes<HTMLElement>;
    }
  }
}
