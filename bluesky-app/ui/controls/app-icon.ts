import { html, nothing, render, svg } from "lit-html";
import { Component } from "../drawing/component.ts";

/** One named icon of the client's sprite, as large as the text around it. */
export class AppIcon extends Component {
  static observedAttributes = ["icon"];

  connectedCallback(): void {
    this.#render();
  }

  attributeChangedCallback(): void {
    if (this.isConnected) this.#render();
  }

  #render(): void {
    const icon = this.getAttribute("icon");
    const use = svg`<use href=${`/img/icons.svg#${icon}`}></use>`;
    render(icon ? html`<svg viewBox="0 0 24 24" aria-hidden="true">${use}</svg>` : nothing, this);
  }
}
AppIcon.register();
