/*
 * Draws a row of tab buttons into its own element and keeps the active one in sight. Setting
 * `tabs` or changing an observed attribute draws again, but only after the first connection. A
 * click merely sends "tab-click" with the tab's value; the highlight moves once the owner sets
 * "active-tab".
 */
import { html, render } from "lit-html";
import { classnames, prefersReducedMotion } from "../../core/utils.ts";
import { Component } from "../drawing/component.ts";

export interface Tab {
  value: string;
  label: string;
}

/** A row of tabs; the owner decides which one is active after "tab-click" has named the pressed one. */
export class TabBar extends Component {
  static observedAttributes = ["active-tab", "full-width"];
  #tabs: Tab[] = [];
  #built = false;
  /**
   * Null until a first active tab has been brought into view, which is why that first move is
   * instant and later ones may glide.
   */
  #lastScrolledTab: string | null = null;

  get tabs(): Tab[] {
    return this.#tabs;
  }
  set tabs(tabs: Tab[] | null | undefined) {
    this.#tabs = tabs ?? [];
    if (this.#built) this.#render();
  }

  get activeTab(): string | null {
    return this.getAttribute("active-tab");
  }

  get fullWidth(): boolean {
    return this.hasAttribute("full-width");
  }

  connectedCallback(): void {
    // Moving the element in the document calls this again; what was drawn moves along with it.
    if (this.#built) return;
    this.#built = true;
    this.#render();
  }

  attributeChangedCallback(): void {
    if (this.#built) this.#render();
  }

  #render(): void {
    const { activeTab } = this;
    render(
      html`<div class="tab-bar-buttons" role="tablist">
        ${this.#tabs.map((tab) => {
          const isActive = tab.value === activeTab;
          return html`<button
            type="button"
            role="tab"
            aria-selected=${String(isActive)}
            class=${classnames("tab-bar-button", { active: isActive })}
            @click=${() => this.dispatchEvent(new CustomEvent("tab-click", { detail: tab.value }))}
          ><span class="tab-bar-button-label" dir="auto">${tab.label}</span></button>`;
        })}
      </div>`,
      this,
    );
    this.#scrollActiveTabIntoView();
  }

  #scrollActiveTabIntoView(): void {
    const { activeTab } = this;
    // A tab without a button yet isn't recorded as scrolled to, so the attempt is made again when
    // `tabs` arrives after the attribute.
    if (this.fullWidth || activeTab === this.#lastScrolledTab || !this.querySelector(".active")) return;
    const behavior = this.#lastScrolledTab === null || prefersReducedMotion() ? "instant" : "smooth";
    this.#lastScrolledTab = activeTab;
    requestAnimationFrame(() => {
      const tab = this.querySelector(".active")?.getBoundingClientRect();
      if (!tab) return;
      // Only the bar scrolls: a page whose bar stands below the screen's edge would otherwise open scrolled down.
      const bar = this.getBoundingClientRect();
      // How far the tab sticks out on either side. With a bar from 0 to 300, a tab from 280 to 360
      // gives 60 + 0 = 60, and one from -40 to 30 gives 0 - 40 = -40; a tab wholly inside gives 0.
      const left = Math.max(0, tab.right - bar.right) + Math.min(0, tab.left - bar.left);
      if (left !== 0) this.scrollBy({ left, behavior });
    });
  }
}
TabBar.register();
