import { html, nothing, render } from "lit-html";
import "../controls/app-icon.ts";
import { Component, getChildrenFragment } from "../drawing/component.ts";

/** One choice of a menu: its label, then its icon. Owners listen for clicks on the element itself. */
export class ContextMenuItem extends Component {
  static observedAttributes = ["disabled", "icon", "item-style"];
  #label: HTMLElement | null = null;
  #iconElement: Element | null = null;

  constructor() {
    super();
    // Registered before any owner's listener: beside its disabled button the item is still clickable.
    this.addEventListener("click", (event) => {
      if (this.hasAttribute("disabled")) event.stopImmediatePropagation();
    });
  }

  /** A ready-made icon that takes the place of the `icon` attribute. */
  set iconElement(iconElement: Element) {
    iconElement.classList.add("context-menu-item-icon");
    this.#iconElement = iconElement;
    if (this.#label) this.#render();
  }

  connectedCallback(): void {
    if (this.#label || !this.isConnected) return;
    // A holder of its own keeps the owner's later updates of the label inside the button.
    this.#label = document.createElement("span");
    this.#label.className = "context-menu-item-label";
    this.#label.append(getChildrenFragment(this));
    this.#render();
  }

  attributeChangedCallback(): void {
    if (this.#label) this.#render();
  }

  #render(): void {
    const icon = this.getAttribute("icon");
    const itemStyle = this.getAttribute("item-style");
    render(
      html`<button
        type="button"
        class=${itemStyle ? `context-menu-item-style-${itemStyle}` : nothing}
        ?disabled=${this.hasAttribute("disabled")}
      >${this.#label}${
        this.#iconElement ??
        (icon ? html`<app-icon class="context-menu-item-icon" icon=${icon}></app-icon>` : nothing)
      }</button>`,
      this,
    );
  }
}
ContextMenuItem.register();
