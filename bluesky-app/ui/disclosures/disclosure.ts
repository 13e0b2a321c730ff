import { Component, getChildrenFragment } from "../drawing/component.ts";

/** Content that stays behind a bar until the reader asks for it; the covered nodes are moved, never copied. */
export abstract class Disclosure extends Component {
  protected isExpanded = false;
  /** Has no box while closed, so that covered videos neither load nor play. */
  protected readonly content = document.createElement("div");
  #isBuilt = false;

  connectedCallback(): void {
    if (this.#isBuilt || !this.isConnected) return;
    this.#isBuilt = true;
    this.content.className = "disclosure-content";
    this.content.append(getChildrenFragment(this));
    this.readAttributes();
    this.render();
  }

  toggle(): void {
    this.isExpanded = !this.isExpanded;
    this.render();
  }

  render(): void {
    this.content.hidden = !this.isExpanded;
    this.draw();
  }

  protected onKeyDown(event: KeyboardEvent): void {
    if (event.key !== "Enter" && event.key !== " ") return;
    event.preventDefault();
    event.stopPropagation();
    if (event.currentTarget instanceof HTMLElement) event.currentTarget.click();
  }

  protected readAttributes(): void {}
  protected abstract draw(): void;
}
