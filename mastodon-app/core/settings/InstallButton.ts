declare global {
  interface Navigator {
    install?: () => Promise<unknown>;
  }
}

/** Wraps a button that installs the client; it goes where there is nothing to install or nothing to do it with. */
export class InstallButton extends HTMLElement {
  connectedCallback(): void {
    const button = this.querySelector("button");
    const isInstalled = matchMedia("(display-mode: standalone)").matches;
    if (!button) return;
    if (isInstalled || typeof navigator.install !== "function") button.hidden = true;
    else button.addEventListener("click", () => void navigator.install?.().catch(() => {}));
  }
}

if (!customElements.get("button-install")) customElements.define("button-install", InstallButton);
