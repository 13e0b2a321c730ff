/*
 * Defines a custom element that wraps its children in a real button and mirrors the is-active
 * attribute in its classes and aria-pressed. A click only notes that a press happened; the owner
 * sets is-active, and a ripple plays if that change arrives within a second of the press. Changes
 * that come from elsewhere, such as loaded data, switch the look without a ripple.
 */
import { classnames } from "../../core/utils.ts";
import { Component, getChildrenFragment } from "../drawing/component.ts";

const RIPPLE_ANIMATION_DURATION = 600;
const RECENT_PRESS_MS = 1000;

/** A button that plays a ripple when it becomes active right after it was pressed; `label` names it, pressed or not. */
export class AnimatedButton extends Component {
  static observedAttributes = ["is-active", "label"];
  #button: HTMLButtonElement | null = null;
  #buttonClass = "";
  #isActive = false;
  #isAnimating = false;
  #rippleTimer: ReturnType<typeof setTimeout> | undefined;
  #wasPressedRecently = false;
  #pressTimer: ReturnType<typeof setTimeout> | undefined;
  /**
   * The pending animation frame, or null when none is waiting. It keeps several attribute changes
   * down to one update.
   */
  #frame: number | null = null;

  connectedCallback(): void {
    // The browser can run this callback after the element has already been taken out again, so it
    // checks first.
    if (!this.isConnected) return;
    // The button is built once and reused when the element is moved or put back. Reading is-active
    // here means that a button which starts out active does not ripple.
    if (!this.#button) {
      this.#isActive = this.hasAttribute("is-active");
      this.#buttonClass = this.getAttribute("button-class") ?? "";
      this.#button = document.createElement("button");
      this.#button.type = "button";
      this.#button.addEventListener("click", () => this.#rememberPress());
      // The children are gathered before the button is appended, so the button can't end up among
      // them.
      this.#button.append(getChildrenFragment(this));
      this.append(this.#button);
    }
    this.#updateClasses();
  }

  disconnectedCallback(): void {
    clearTimeout(this.#rippleTimer);
    clearTimeout(this.#pressTimer);
    // The timers that would reset these flags were just cleared, so they are reset by hand;
    // otherwise a button put back later could stay animating.
    this.#wasPressedRecently = false;
    this.#isAnimating = false;
  }

  attributeChangedCallback(name: string): void {
    if (this.#button && name === "label") this.#button.ariaLabel = this.getAttribute("label");
    // The label is applied at once, while is-active waits for the next frame and is read there.
    // Switching it on and off within one frame therefore ends where it began, with no ripple.
    if (!this.#button || name === "label" || this.#frame !== null) return;
    this.#frame = requestAnimationFrame(() => {
      this.#frame = null;
      const wasActive = this.#isActive;
      this.#isActive = this.hasAttribute("is-active");
      if (this.#isActive && !wasActive && this.#wasPressedRecently) this.#startRipple();
      this.#updateClasses();
    });
  }

  #rememberPress(): void {
    this.#wasPressedRecently = true;
    // A second press starts the 1000 ms anew. Without this, the timer of the first press would end
    // the window too early.
    clearTimeout(this.#pressTimer);
    this.#pressTimer = setTimeout(() => {
      this.#wasPressedRecently = false;
    }, RECENT_PRESS_MS);
  }

  #startRipple(): void {
    clearTimeout(this.#rippleTimer);
    this.#isAnimating = true;
    this.#rippleTimer = setTimeout(() => {
      this.#isAnimating = false;
      this.#updateClasses();
    }, RIPPLE_ANIMATION_DURATION);
  }

  /**
   * Rewrites className as a whole, so a class put on the inner button from outside is lost at the
   * next update. Lasting classes belong in button-class, which is read once, when the button is
   * built.
   */
  #updateClasses(): void {
    if (!this.#button) return;
    this.#button.className = classnames(this.#buttonClass, "animated-button", {
      active: this.#isActive,
      animating: this.#isAnimating,
    });
    this.#button.ariaPressed = String(this.#isActive);
    this.#button.ariaLabel = this.getAttribute("label");
  }
}
AnimatedButton.register();
