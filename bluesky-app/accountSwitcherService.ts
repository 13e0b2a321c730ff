/*
 * Opens the sheet for switching accounts and keeps it to one at a time. Its code is fetched when
 * asked for; the new element then gets the data layer and the auth, joins the page and opens. One
 * flag spans all of this, from the press until the sheet tells that it has closed.
 */
import type { Auth } from "./auth.ts";
import type { AccountSwitcherDialog } from "./components/account-switcher-dialog.ts";
import type { DataLayer } from "./dataLayer/dataLayer.ts";
import { showToast } from "./toasts.ts";
import { hapticsImpactLight, loadStyledModule } from "./utils.ts";

/** Lets the user go on as another account of this device, or add one. */
export class AccountSwitcherService {
  readonly #dataLayer: DataLayer;
  readonly #auth: Auth;
  /** Also taken while the sheet is being fetched: two quick presses open one. */
  #isOpen = false;

  constructor(dataLayer: DataLayer, auth: Auth) {
    this.#dataLayer = dataLayer;
    this.#auth = auth;
  }

  async openAccountSwitcherDialog(): Promise<void> {
    if (this.#isOpen) {
      console.warn("Account switcher dialog already open");
      return;
    }
    this.#isOpen = true;
    hapticsImpactLight();
    let dialog: AccountSwitcherDialog;
    try {
      const components = await loadStyledModule(() => import("./components/account-switcher-dialog.ts"));
      dialog = new components.AccountSwitcherDialog();
    } catch (error) {
      // Without this a failed fetch would leave the flag set, and each later press would end at
      // the warning above.
      this.#isOpen = false;
      console.error("Failed to load the account switcher", error);
      showToast("Could not open your accounts. Please try again.", { style: "error" });
      return;
    }
    // Both are set before the element joins the page, so that they are there once it is connected.
    dialog.dataLayer = this.#dataLayer;
    dialog.auth = this.#auth;
    // Each opening builds a new element, so the closed one is taken out before the next press is
    // let through.
    dialog.addEventListener("dialog-closed", () => {
      dialog.remove();
      this.#isOpen = false;
    });
    document.body.append(dialog);
    dialog.open();
  }
}
