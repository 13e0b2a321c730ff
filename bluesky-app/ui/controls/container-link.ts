import { Component } from "../drawing/component.ts";

const INTERACTIVE =
  'a, button, input, textarea, select, [role="button"], [role="link"], [contenteditable]:not([contenteditable="false"])';

/**
 * A whole block that opens one address, while the links and buttons inside it keep working on their own. Another site
 * opens in a new tab.
 */
export class ContainerLink extends Component {
  #isBuilt = false;

  connectedCallback(): void {
    if (this.#isBuilt || !this.isConnected) return;
    this.#isBuilt = true;
    if (!this.hasAttribute("role")) this.setAttribute("role", "link");
    if (!this.hasAttribute("tabindex")) this.tabIndex = 0;
    this.addEventListener("click", (event) => this.#onClick(event));
    this.addEventListener("keydown", (event) => {
      if (event.key === "Enter" && event.target === this) this.#navigate(event);
    });
    this.addEventListener("mousedown", (event) => {
      // Keeps the browser's auto-scroll away from a middle click that opens a new tab.
      if (event.button === 1) event.preventDefault();
    });
  }

  #onClick(event: MouseEvent): void {
    if (event.defaultPrevented || this.#isInsideInnerControl(event.target) || this.#holdsSelection()) return;
    this.#navigate(event);
  }

  #isInsideInnerControl(target: EventTarget | null): boolean {
    const control = target instanceof Element ? target.closest(INTERACTIVE) : null;
    return control !== null && control !== this && this.contains(control);
  }

  #holdsSelection(): boolean {
    const selection = document.getSelection();
    return (
      selection !== null &&
      !selection.isCollapsed &&
      selection.toString() !== "" &&
      this.contains(selection.anchorNode)
    );
  }

  #navigate(event: Event): void {
    const path = this.getAttribute("href");
    if (!path) return;
    event.preventDefault();
    event.stopPropagation();
    if (URL.canParse(path)) window.open(path, "_blank", "noopener");
    else void window.router.go(path);
  }
}
ContainerLink.register();
