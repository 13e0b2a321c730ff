import { highlightText } from "./highlightText.ts";

const INTERVAL_MS = 500;
const SLOW_MS = 50;
const MOST_SLOW_DRAWINGS = 3;

/**
 * Draws the marked copy of a text behind its field, twice a second at most. Where that takes too long it stops for good,
 * so that typing stays quick.
 */
export class TextMirror {
  #element: HTMLElement | null;
  #slowDrawings = 0;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #drawnAt = 0;
  #next: (() => void) | undefined;

  constructor(element: HTMLElement | null) {
    this.#element = element;
  }

  refresh(text: string, maxCharacters: number | undefined): void {
    this.#next = () => this.#draw(text, maxCharacters);
    if (this.#timer) return;
    const rest = this.#drawnAt + INTERVAL_MS - performance.now();
    if (rest <= 0) this.#next();
    else {
      this.#timer = setTimeout(() => {
        this.#timer = undefined;
        this.#next?.();
      }, rest);
    }
  }

  #draw(text: string, maxCharacters: number | undefined): void {
    if (!this.#element) return;
    if (this.#slowDrawings > MOST_SLOW_DRAWINGS) {
      this.#element.replaceChildren();
      this.#element = null;
      this.stop();
      return;
    }
    const start = performance.now();
    this.#drawnAt = start;
    this.#element.innerHTML = `${highlightText(text, { maxCharacters })}\n`;
    if (performance.now() - start > SLOW_MS) this.#slowDrawings++;
  }

  follow(field: HTMLTextAreaElement): void {
    if (this.#element) this.#element.scrollTop = field.scrollTop;
  }

  /** What of the text is written in a language: no addresses, names, tags and shortcodes. Nothing once it has stopped. */
  getPlainText(): string {
    const copy = this.#element?.cloneNode(true);
    if (!(copy instanceof HTMLElement)) return "";
    for (const mark of copy.querySelectorAll("mark")) mark.remove();
    return copy.textContent.trim();
  }

  stop(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    this.#next = undefined;
  }
}
