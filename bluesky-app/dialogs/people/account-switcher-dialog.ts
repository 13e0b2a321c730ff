import { html, nothing, render, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { formatHandle, getDisplayName } from "../../core/dataHelpers.ts";
import { checkIconTemplate, chevronRightIconTemplate, userPlusIconTemplate } from "../../core/icons.ts";
import type { DragToDismissOptions } from "../../core/page/dragHelpers.ts";
import { onStay } from "../../core/pageLife/leavePage.ts";
import { ReactiveStore, Signal, untrack } from "../../core/signals.ts";
import { classnames } from "../../core/utils.ts";
import type { Profile } from "../../core/wire.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import { addAccount, goOnAs, type PendingAccountAction } from "../../interactionHandlers/accounts.ts";
import type { AccountEntry, Auth } from "../../network/auth.ts";
import { Connection } from "../../ui/drawing/connection.ts";
import { avatarTemplate } from "../../ui/people/avatar.ts";
import { SheetElement } from "../../ui/sheets/sheet-element.ts";
import { cornerCloseButtonTemplate } from "../../ui/sheets/sheetHeader.ts";

class AccountSwitcherStore extends ReactiveStore {
  readonly $currentDid = new Signal.State<string | null>(null);
  readonly $accounts = new Signal.State<readonly AccountEntry[] | null>(null);
  readonly $profilesByDid = new Signal.State<ReadonlyMap<string, Profile>>(new Map());
  readonly $profilesLoading = new Signal.State(true);
  /** The page is about to be left. */
  readonly $pendingAction = new Signal.State<PendingAccountAction | null>(null);

  constructor() {
    super("account-switcher-dialog");
  }
}

/** The accounts of this device: one tap goes on as another. */
export class AccountSwitcherDialog extends SheetElement {
  dataLayer: DataLayer | null = null;
  auth: Auth | null = null;
  protected readonly closingEvent = "dialog-closed";
  readonly #store = new AccountSwitcherStore();
  readonly #connection = new Connection();
  #isLoading = false;
  #isClosing = false;

  override connectedCallback(): void {
    super.connectedCallback();
    if (!this.isConnected) return;
    this.#connection.add(onStay(() => this.#store.$pendingAction.set(null)));
    if (this.#isLoading) return;
    this.#isLoading = true;
    void this.#load();
  }

  override disconnectedCallback(): void {
    super.disconnectedCallback();
    this.#connection.end();
  }

  override close(): Promise<void> {
    this.#isClosing = true;
    return super.close();
  }

  get #isPending(): boolean {
    return untrack(() => this.#store.$pendingAction.get()) !== null;
  }

  protected override getDragOptions(): Partial<DragToDismissOptions> {
    return { allowOppositeStretch: true, confirmDismiss: () => !this.#isPending };
  }

  protected override dismiss(): void {
    if (!this.#isPending) void this.close();
  }

  /** The platform closes a dialog at a second Escape, whatever was made of the first. */
  protected override isReopened(): boolean {
    if (!this.#isPending || this.#isClosing) return false;
    this.dialog.showModal();
    return true;
  }

  async #load(): Promise<void> {
    const { $currentDid, $accounts, $profilesByDid, $profilesLoading } = this.#store;
    try {
      const session = await this.auth?.getSession();
      $currentDid.set(session?.did ?? null);
      const accounts = (await this.auth?.listAccounts()) ?? [];
      $accounts.set(accounts);
      const profiles = await this.dataLayer?.declarative.ensureDetailedProfiles(
        accounts.map(({ did }) => did),
      );
      const found = new Map<string, Profile>();
      for (const profile of profiles ?? []) if (profile) found.set(profile.did, profile);
      $profilesByDid.set(found);
    } catch (error) {
      // The rows show what is stored of the accounts.
      console.warn("Could not load the accounts of this device", error);
    }
    $profilesLoading.set(false);
  }

  async #selectAccount(account: AccountEntry): Promise<void> {
    const { $currentDid, $pendingAction } = this.#store;
    if (this.#isPending) return;
    if (account.did === untrack(() => $currentDid.get())) {
      await this.close();
      return;
    }
    const action: PendingAccountAction = { type: "switch", did: account.did };
    $pendingAction.set(action);
    const profile = untrack(() => this.#store.$profilesByDid.get()).get(account.did);
    const isWanted = () => untrack(() => $pendingAction.get()) === action;
    if (this.auth) await goOnAs(account, { auth: this.auth, profile, isWanted });
    if (isWanted()) $pendingAction.set(null);
  }

  #addAccount(): void {
    if (this.#isPending) return;
    this.#store.$pendingAction.set({ type: "add" });
    void addAccount();
  }

  protected draw(): void {
    const { $accounts, $currentDid, $pendingAction } = this.#store;
    const currentDid = $currentDid.get();
    const accounts = $accounts.get() ?? [];
    const current = accounts.filter(({ did }) => did === currentDid);
    const others = accounts.filter(({ did }) => did !== currentDid);
    const pending = $pendingAction.get();
    this.dialog.classList.add("account-switcher-dialog");
    this.dialog.setAttribute("aria-labelledby", "account-switcher-title");
    render(
      html`${cornerCloseButtonTemplate(() => this.dismiss(), { isDisabled: pending !== null })}
        <h2 id="account-switcher-title" tabindex="-1" autofocus>Switch account</h2>
        <ul class="account-rows">
          ${repeat(
            [...current, ...others],
            ({ did }) => did,
            (account) => this.#accountTemplate(account, { isCurrent: account.did === currentDid, pending }),
          )}
          <li>
            <button
              type="button"
              class="account-row"
              ?disabled=${pending !== null}
              aria-busy=${String(pending?.type === "add")}
              @click=${() => this.#addAccount()}
            >
              <span class="account-row-avatar account-row-add">${userPlusIconTemplate()}</span>
              <span class="account-row-text"><span class="account-row-name">Add account</span></span>
              ${pending?.type === "add" ? html`<span class="spinner"></span>` : nothing}
            </button>
          </li>
        </ul>`,
      this.dialog,
    );
  }

  #accountTemplate(
    account: AccountEntry,
    { isCurrent, pending }: { isCurrent: boolean; pending: PendingAccountAction | null },
  ): TemplateResult {
    const { $profilesByDid, $profilesLoading } = this.#store;
    const profile = $profilesByDid.get().get(account.did);
    const isSwitching = pending?.type === "switch" && pending.did === account.did;
    const sign = isCurrent ? checkIconTemplate() : chevronRightIconTemplate();
    return html`<li>
      <button
        type="button"
        class=${classnames("account-row", { "account-row-reauth": account.needsReauth, current: isCurrent })}
        data-did=${account.did}
        aria-current=${isCurrent ? "true" : nothing}
        aria-busy=${String(isSwitching)}
        ?disabled=${pending !== null}
        @click=${() => this.#selectAccount(account)}
      >
        ${$profilesLoading.get() && !profile ? skeletonTemplate() : identityTemplate(account, profile)}
        <span class="account-row-sign">${isSwitching ? html`<span class="spinner"></span>` : sign}</span>
      </button>
    </li>`;
  }
}
AccountSwitcherDialog.register();

const skeletonTemplate = (): TemplateResult => html`
  <span class="account-row-avatar skeleton round"></span>
  <span class="account-row-text"><span class="skeleton"></span><span class="skeleton"></span></span>
`;

function identityTemplate({ did, handle, needsReauth }: AccountEntry, profile?: Profile): TemplateResult {
  const shownHandle = profile?.handle || handle;
  const name = (profile && getDisplayName(profile)) || handle || did;
  return html`
    <span class="account-row-avatar">
      ${profile ? avatarTemplate({ author: profile, clickAction: "none" }) : nothing}
    </span>
    <span class="account-row-text">
      <bdi class="account-row-name">${name}</bdi>
      ${shownHandle ? html`<span class="account-row-handle">${formatHandle({ handle: shownHandle })}</span>` : nothing}
      ${needsReauth ? html`<span class="account-row-hint">Sign in again</span>` : nothing}
    </span>
  `;
}
