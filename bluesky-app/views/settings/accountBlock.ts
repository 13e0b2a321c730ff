/*
 * Offers the other accounts of this device in the settings: switching to one, adding one and
 * removing one. `loadOtherAccounts` fills the list without the current account, and `loadProfiles`
 * adds names and avatars, without which the rows fall back on what the account entry holds.
 * Switching and adding both go through `#begin`, which lets one pending action in at a time; the
 * templates read the same signal to show a spinner. Removing goes through a menu and a
 * confirmation, and ends by listing the accounts again.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { getDisplayName, hasValidHandle } from "../../core/dataHelpers.ts";
import {
  chevronUpIconTemplate,
  moreMenuIconTemplate,
  userIconTemplate,
  userPlusIconTemplate,
} from "../../core/icons.ts";
import { showToast } from "../../core/page/toasts.ts";
import { ReactiveStore, Signal, untrack } from "../../core/signals.ts";
import { classnames } from "../../core/utils.ts";
import type { Profile } from "../../core/wire.ts";
import { addAccount, goOnAs, type PendingAccountAction } from "../../interactionHandlers/accounts.ts";
import type { AccountEntry } from "../../network/auth.ts";
import { getMenuPosition } from "../../ui/menus/menuPosition.ts";
import { menuItemTemplate, openContextMenu } from "../../ui/menus/menus.ts";
import { confirmModal } from "../../ui/modals/confirmModal.ts";
import { avatarTemplate } from "../../ui/people/avatar.ts";
import type { ViewContext } from "../../viewContext.ts";

const STACK_SIZE = 5;

type Services = Pick<ViewContext, "auth" | "dataLayer" | "pushNotificationService">;

/** The other accounts of this device: going on as one of them, adding and removing them. */
export class AccountBlock extends ReactiveStore {
  /** Null until they are listed. */
  readonly $otherAccounts = new Signal.State<readonly AccountEntry[] | null>(null);
  /**
   * Keyed by DID. An account missing here is still shown, without an avatar and under its stored
   * handle or its DID.
   */
  readonly $otherAccountProfiles = new Signal.State<ReadonlyMap<string, Profile>>(new Map());
  readonly $accountSwitcherExpanded = new Signal.State(false);
  /**
   * While this is set, neither another switch nor an adding can begin, and the list cannot be
   * folded or unfolded.
   */
  readonly $pendingAccountSwitcherAction = new Signal.State<PendingAccountAction | null>(null);
  readonly #services: Services;
  readonly #currentDid: string;

  constructor(services: Services, currentDid: string) {
    super("settingsView");
    this.#services = services;
    this.#currentDid = currentDid;
  }

  async loadOtherAccounts(): Promise<void> {
    // Stays empty if the listing fails, so the signal below still leaves null and the block offers
    // to add an account.
    let accounts: readonly AccountEntry[] = [];
    try {
      accounts = await this.#services.auth.listAccounts();
    } catch (error) {
      // The rest of the settings is needed all the more.
      console.error("Failed to list the accounts of this device", error);
    }
    this.$otherAccounts.set(accounts.filter(({ did }) => did !== this.#currentDid));
  }

  async loadProfiles(accounts: readonly AccountEntry[]): Promise<void> {
    const dids = accounts.map(({ did }) => did);
    try {
      const profiles = await this.#services.dataLayer.declarative.ensureDetailedProfiles(dids);
      // Entries without a profile are dropped, so a lookup by DID gives either a profile or
      // undefined. The map is replaced as a whole; after a failure the former one stays.
      this.$otherAccountProfiles.set(
        new Map(profiles.flatMap((profile) => (profile ? [[profile.did, profile]] : []))),
      );
    } catch (error) {
      console.warn("Could not load the profiles of the other accounts", error);
    }
  }

  /**
   * Tells whether the action may go on. There is no `await` between the check and the setting, so
   * of two quick clicks the second finds the first one pending and gets false.
   */
  #begin(action: PendingAccountAction): boolean {
    if (untrack(() => this.$pendingAccountSwitcherAction.get())) return false;
    this.$pendingAccountSwitcherAction.set(action);
    return true;
  }

  async #switchTo(account: AccountEntry): Promise<void> {
    const action: PendingAccountAction = { type: "switch", did: account.did };
    if (!this.#begin(action)) return;
    const profile = untrack(() => this.$otherAccountProfiles.get()).get(account.did);
    // Compares the object itself, not its type and DID: a later switch to the same account is
    // another object and would not pass for this one.
    const isWanted = () => untrack(() => this.$pendingAccountSwitcherAction.get()) === action;
    await goOnAs(account, { auth: this.#services.auth, profile, isWanted });
    // Reached when the switch has ended without leaving the page. An action that has taken its
    // place meanwhile is left alone.
    if (isWanted()) this.$pendingAccountSwitcherAction.set(null);
  }

  #add(): void {
    if (this.#begin({ type: "add" })) void addAccount();
  }

  #toggle(): void {
    // Held still during an action, so that the row with the spinner does not fold away.
    if (untrack(() => this.$pendingAccountSwitcherAction.get())) return;
    this.$accountSwitcherExpanded.set(!untrack(() => this.$accountSwitcherExpanded.get()));
  }

  async #remove(account: AccountEntry): Promise<void> {
    const { auth, pushNotificationService: push } = this.#services;
    const handle = untrack(() => this.#getHandle(account)) ?? "";
    // The question names the account by its handle if that is valid, and otherwise by its DID,
    // which is there in either case.
    const name = hasValidHandle({ handle }) ? `@${handle}` : account.did;
    const isSure = await confirmModal(`Remove ${name} from this device?`, {
      title: "Remove account?",
      confirmButtonText: "Remove",
      confirmButtonStyle: "danger",
    });
    if (!isSure) return;
    // A failure here is logged and no more, so that it does not keep the account on the device.
    // The service itself may be absent, and then this step is skipped.
    try {
      await push?.unregisterAccount(account.did);
    } catch (error) {
      console.error("Failed to unregister push for removed account", error);
    }
    try {
      await auth.removeAccount(account.did);
    } catch (error) {
      console.error("Failed to remove the account", error);
      showToast("Failed to remove account", { style: "error" });
    }
    // Done after a failed removal too, so that the list shows what is really stored.
    await this.loadOtherAccounts();
    // Folded with the last account, or the list would stand open at once when another one appears.
    if (untrack(() => this.$otherAccounts.get())?.length === 0) this.$accountSwitcherExpanded.set(false);
  }

  /** The account may have been renamed since it signed in here. */
  #getHandle({ did, handle }: AccountEntry): string | null {
    const profile = this.$otherAccountProfiles.get().get(did);
    // The profile's handle wins if it is valid, or if the entry has none. With "old" stored and a
    // valid "new" in the profile the result is "new"; if the profile's handle is invalid, "old"
    // stays. Without a profile the stored handle is returned, which may be null.
    return profile && (hasValidHandle(profile) || !handle) ? profile.handle : handle;
  }

  #openMenu(event: Event, account: AccountEntry): void {
    openContextMenu(
      getMenuPosition(event),
      menuItemTemplate({
        icon: "delete-bin-line",
        label: "Remove account",
        onClick: () => this.#remove(account),
      }),
    );
  }

  accountsSwitcherTemplate(): TemplateResult {
    // Not yet listed and none found look the same here: both lead to the plain button for adding.
    const accounts = this.$otherAccounts.get() ?? [];
    const isExpanded = this.$accountSwitcherExpanded.get();
    return html`<section class="settings-accounts">
      ${accounts.length > 0 ? this.#toggleTemplate(accounts, isExpanded) : this.#addTemplate("Add another account")}
      ${
        accounts.length > 0 && isExpanded
          ? html`${repeat(
              accounts,
              ({ did }) => did,
              (account) => this.#accountTemplate(account),
            )}
            ${this.#addTemplate("Add account")}`
          : nothing
      }
    </section>`;
  }

  #toggleTemplate(accounts: readonly AccountEntry[], isExpanded: boolean): TemplateResult {
    const profiles = this.$otherAccountProfiles.get();
    // Cut to five before the lookup, so the avatars come from the first five accounts. If two of
    // those have no profile yet, three avatars are shown, and a sixth account does not fill the
    // gap.
    const stack = accounts.slice(0, STACK_SIZE).flatMap(({ did }) => profiles.get(did) ?? []);
    return html`<button
      type="button"
      class="settings-item account-switcher-toggle"
      aria-expanded=${String(isExpanded)}
      @click=${() => this.#toggle()}
    >
      ${userIconTemplate()}<span class="settings-item-label">Switch account</span>
      ${
        isExpanded
          ? chevronUpIconTemplate()
          : html`<span class="avatar-stack" aria-hidden="true"
              >${stack.map((author) => avatarTemplate({ author, clickAction: "none" }))}</span
            >`
      }
    </button>`;
  }

  #addTemplate(label: string): TemplateResult {
    const isAdding = this.$pendingAccountSwitcherAction.get()?.type === "add";
    return html`<button
      type="button"
      class="settings-item add-account"
      aria-busy=${String(isAdding)}
      @click=${() => this.#add()}
    >
      ${userPlusIconTemplate()}<span class="settings-item-label">${label}</span>
      ${isAdding ? html`<span class="spinner"></span>` : nothing}
    </button>`;
  }

  #accountTemplate(account: AccountEntry): TemplateResult {
    const { did, needsReauth } = account;
    const profile = this.$otherAccountProfiles.get().get(did);
    const pending = this.$pendingAccountSwitcherAction.get();
    // The DID is compared as well, so that just the row being switched to is marked as busy.
    const isSwitching = pending?.type === "switch" && pending.did === did;
    const handle = this.#getHandle(account);
    const name = handle ? getDisplayName({ handle }) : did;
    // During its own switch the row shows a spinner in place of the menu button, so the removal
    // cannot be started from there. An account that needs a new sign-in keeps its switch button
    // and gains a hint.
    return html`<div class=${classnames("settings-item settings-account", { "account-row-reauth": needsReauth })} data-did=${did}>
      <button
        type="button"
        class="settings-account-switch"
        aria-busy=${String(isSwitching)}
        @click=${() => void this.#switchTo(account)}
      >
        <span class="account-row-avatar" aria-hidden="true">
          ${profile ? avatarTemplate({ author: profile, clickAction: "none" }) : nothing}
        </span>
        <span class="account-row-text">
          <bdi class="account-row-name">${name}</bdi>
          ${needsReauth ? html`<span class="account-row-hint">Sign in again</span>` : nothing}
        </span>
      </button>
      ${
        isSwitching
          ? html`<span class="spinner"></span>`
          : html`<button
              type="button"
              class="icon-button"
              aria-label="Account actions"
              aria-haspopup="menu"
              @click=${(event: Event) => this.#openMenu(event, account)}
            >${moreMenuIconTemplate()}</button>`
      }
    </div>`;
  }
}
