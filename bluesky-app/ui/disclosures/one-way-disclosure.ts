/*
 * Draws a bar over covered content and hides that bar as soon as it has been opened. Subclasses
 * supply the class name and texts, while the base class does the moving of children and the
 * toggling.
 */
import { html, render } from "lit-html";
import { eyeSlashIconTemplate } from "../../core/icons.ts";
import { classnames } from "../../core/utils.ts";
import { Disclosure } from "./disclosure.ts";

/** A bar that goes away once it has been opened. */
export abstract class OneWayDisclosure extends Disclosure {
  /**
   * Read first when the element is connected, by which time the subclass's field initializers have
   * run.
   */
  protected abstract readonly blockClass: string;
  protected abstract readonly label: string;
  protected readonly switchText: string = "";

  /**
   * With the bar hidden, the user has nothing left to press that would close the content again.
   */
  protected override draw(): void {
    render(
      html`<div class=${classnames(this.blockClass, { expanded: this.isExpanded })}>
        <div
          class="disclosure-bar"
          tabindex="0"
          role="button"
          aria-expanded=${String(this.isExpanded)}
          ?hidden=${this.isExpanded}
          @click=${() => this.toggle()}
          @keydown=${(event: KeyboardEvent) => this.onKeyDown(event)}
        >
          ${eyeSlashIconTemplate()}
          <span class="disclosure-label">${this.label}</span>
          <span class="disclosure-switch">${this.switchText}</span>
        </div>
        ${this.content}
      </div>`,
      this,
    );
  }
}
