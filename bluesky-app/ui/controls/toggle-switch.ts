/*
 * Draws a switch whose whole state lies in its "checked" and "disabled" attributes. The properties
 * write those attributes, and each change of them draws again once the element has been connected.
 * A click or key press ends in a "change" event that carries the wanted state, while the attribute
 * stays as it was until the owner sets it.
 */
import { html, render } from "lit-html";
import { classnames } from "../../core/utils.ts";
import { Component } from "../drawing/component.ts";

/** An on/off switch that reports what the user asks for and shows it only once its owner has agreed. */
export class ToggleSwitch extends Component {
  static observedAttributes = ["checked", "disabled"];
  #built = false;

  get checked(): boolean {
    return this.hasAttribute("checked");
  }
  set checked(checked: boolean) {
    // `toggleAttribute` flips the attribute when its second argument is undefined, so `Boolean`
    // makes sure that an undefined value removes it instead.
    this.toggleAttribute("checked", Boolean(checked));
  }

  get disabled(): boolean {
    return this.hasAttribute("disabled");
  }
  set disabled(disabled: boolean) {
    this.toggleAttribute("disabled", Boolean(disabled));
  }

  connectedCallback(): void {
    if (this.#built) return;
    this.#built = true;
    this.#render();
  }

  attributeChangedCallback(): void {
    if (this.#built) this.#render();
  }

  #render(): void {
    const { checked, disabled } = this;
    render(
      html`<div
        class=${classnames("toggle-switch-track", { checked, disabled })}
        role="switch"
        tabindex=${disabled ? "-1" : "0"}
        aria-checked=${String(checked)}
        aria-disabled=${String(disabled)}
        aria-label=${this.getAttribute("label") ?? ""}
        @click=${() => this.#requestChange()}
        @keydown=${(event: KeyboardEvent) => this.#onKeyDown(event)}
      >
        <div class="toggle-switch-knob"></div>
      </div>`,
      this,
    );
  }

  #requestChange(): void {
    if (this.disabled) return;
    // A switch that is off sends `checked: true` and still shows off afterwards. The event
    // bubbles, so a listener on an ancestor hears it too.
    this.dispatchEvent(new CustomEvent("change", { bubbles: true, detail: { checked: !this.checked } }));
  }

  #onKeyDown(event: KeyboardEvent): void {
    if (this.disabled || (event.key !== "Enter" && event.key !== " ")) return;
    // Space would otherwise scroll the page.
    event.preventDefault();
    this.#requestChange();
  }
}
ToggleSwitch.register();
