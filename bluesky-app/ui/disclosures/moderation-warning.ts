/*
 * Draws a bar with a label, an icon and a Show or Hide switch above the covered content, and names
 * the labeler while the content is closed. The base class moves the children into `content`, reads
 * the attributes once and then calls `draw`, which runs again at every toggle.
 */
import { html, nothing, render } from "lit-html";
import { eyeSlashIconTemplate, infoIconTemplate } from "../../core/icons.ts";
import { Disclosure } from "./disclosure.ts";

/** A bar that names why content is covered, and who said so; it opens and closes. */
export class ModerationWarning extends Disclosure {
  #label = "";
  #labelerName = "";
  #labelerLink = "";
  #iconStyle = "info";

  /**
   * Runs before the first drawing and not again, so the attributes have to be set before the
   * element is connected.
   */
  protected override readAttributes(): void {
    this.#label = this.getAttribute("label") ?? "";
    this.#labelerName = this.getAttribute("labelerName") ?? "";
    this.#labelerLink = this.getAttribute("labelerLink") ?? "";
    this.#iconStyle = this.getAttribute("icon-style") ?? "info";
  }

  /**
   * The same `content` element is handed over at each drawing, so the covered nodes keep their
   * state and the base class opens them through `hidden` alone.
   */
  protected override draw(): void {
    const name = this.#labelerLink
      ? html`<a href=${this.#labelerLink}>${this.#labelerName}</a>`
      : this.#labelerName;
    render(
      html`<div
          class="top-bar"
          tabindex="0"
          role="button"
          aria-expanded=${String(this.isExpanded)}
          @click=${() => this.toggle()}
          @keydown=${(event: KeyboardEvent) => this.onKeyDown(event)}
        >
          ${this.#iconStyle === "closed-eye" ? eyeSlashIconTemplate() : infoIconTemplate()}
          <span class="disclosure-label">${this.#label}</span>
          <span class="disclosure-switch">${this.isExpanded ? "Hide" : "Show"}</span>
        </div>
        ${this.content}
        ${
          this.#labelerName
            ? html`<div class="labeler-description" ?hidden=${this.isExpanded}>Labeled by ${name}</div>`
            : nothing
        }`,
      this,
    );
  }
}
ModerationWarning.register();
