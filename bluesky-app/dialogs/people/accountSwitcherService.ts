/*
 * Opens the account switcher through one `SheetOpener`, which runs a callback that loads the
 * dialog's module on demand, creates the element and returns it with its data layer and auth
 * object in place.
 */
import { hapticsImpactLight, loadForPress } from "../../core/utils.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import type { Auth } from "../../network/auth.ts";
import { SheetOpener } from "../sheetOpener.ts";

/** Lets the user go on as another account of this device, or add one. */
export class AccountSwitcherService {
  readonly #dataLayer: DataLayer;
  readonly #auth: Auth;
  readonly #opener = new SheetOpener(
    "Account switcher dialog",
    "Could not open your accounts. Please try again.",
  );

  constructor(dataLayer: DataLayer, auth: Auth) {
    this.#dataLayer = dataLayer;
    this.#auth = auth;
  }

  openAccountSwitcherDialog(): Promise<void> {
    return this.#opener.open(async () => {
      hapticsImpactLight();
      const components = await loadForPress(() => import("./account-switcher-dialog.ts"));
      const dialog = new components.AccountSwitcherDialog();
      // The constructor takes no arguments, so both are handed over as properties before the
      // opener gets the dialog.
      dialog.dataLayer = this.#dataLayer;
      dialog.auth = this.#auth;
      return dialog;
    });
  }
}
