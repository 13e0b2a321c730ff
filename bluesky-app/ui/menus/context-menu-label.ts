/*
 * Wraps the element's children in one styled block when it is first connected; moving it within
 * the document later doesn't wrap them again.
 */
import { Component, getChildrenFragment } from "../drawing/component.ts";

/** A small heading inside a menu. */
export class ContextMenuLabel extends Component {
  #isBuilt = false;

  connectedCallback(): void {
    if (this.#isBuilt || !this.isConnected) return;
    this.#isBuilt = true;
    const block = document.createElement("div");
    block.className = "context-menu-label";
    block.append(getChildrenFragment(this));
    this.append(block);
  }
}
ContextMenuLabel.register();
