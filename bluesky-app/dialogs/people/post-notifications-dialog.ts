/*
 * Lets the user switch notices of an account's posts and replies on or off, and leaves the saving
 * to whoever listens for `save-subscription`. `activitySubscription` holds the state last known
 * and `#wanted` that of the switches; their difference enables the button and keeps newer data
 * from replacing what the user changed. A save ends through one of the event's callbacks: success
 * closes the sheet, failure keeps the choice and shows a message.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import type { DragToDismissOptions } from "../../core/page/dragHelpers.ts";
import type { Profile } from "../../core/wire.ts";
import { SheetElement } from "../../ui/sheets/sheet-element.ts";
import { cornerCloseButtonTemplate } from "../../ui/sheets/sheetHeader.ts";
import "../../ui/controls/toggle-switch.ts";

export interface ActivitySubscription {
  post: boolean;
  reply: boolean;
}
/** Who saves calls exactly one of the two callbacks. */
export interface SaveSubscriptionDetail {
  activitySubscription: ActivitySubscription;
  successCallback: () => void;
  errorCallback: (message?: string) => void;
}

/** Asks of which activity of an account the user wants to hear. */
export class PostNotificationsDialog extends SheetElement {
  profile: Profile | null = null;
  activitySubscription: ActivitySubscription | null = null;
  protected readonly closingEvent = "dialog-closed";
  #wanted: ActivitySubscription = { post: false, reply: false };
  #isSaving = false;
  #error: string | null = null;

  override connectedCallback(): void {
    // Once the dialog is in the page, connecting again leaves the switches as the user set them.
    if (!this.dialog.isConnected) this.#startFrom(this.activitySubscription);
    super.connectedCallback();
  }

  #startFrom(subscription: ActivitySubscription | null): void {
    // A null subscription or a missing member counts as off. Both fields are set together, so
    // `#hasChanges` is false right afterwards.
    const { post = false, reply = false } = subscription ?? {};
    this.activitySubscription = subscription;
    this.#wanted = { post, reply };
  }

  /** Another device may have chosen since the page asked. What the user has begun to change stays. */
  showNewest(subscription: ActivitySubscription | null): void {
    if (this.#hasChanges || this.#isSaving) return;
    this.#startFrom(subscription);
    this.draw();
  }

  protected override getDragOptions(): Partial<DragToDismissOptions> {
    return { allowOppositeStretch: true };
  }

  get #hasChanges(): boolean {
    // Compares values, not objects: null equals both switches off, and a switch turned on and off
    // again disables the button.
    const { post = false, reply = false } = this.activitySubscription ?? {};
    return this.#wanted.post !== post || this.#wanted.reply !== reply;
  }

  protected draw(): void {
    const { post, reply } = this.#wanted;
    const isSaving = this.#isSaving;
    this.dialog.classList.add("post-notifications-dialog");
    this.dialog.setAttribute("aria-labelledby", "post-notifications-title");
    render(
      html`${cornerCloseButtonTemplate(() => this.close())}
        <h2 id="post-notifications-title" tabindex="-1" autofocus>Keep me posted</h2>
        <p class="sheet-subtitle">Get notified of this account's activity</p>
        <div class="post-notifications-switches">
          ${this.#switchTemplate("Posts", post, (isOn) => ({ post: isOn, reply: isOn && reply }))}
          ${this.#switchTemplate("Replies", reply, (isOn) => ({ post: isOn || post, reply: isOn }))}
        </div>
        <div aria-live="polite">
          ${this.#error ? html`<p class="inline-error">Could not save changes: ${this.#error}</p>` : nothing}
        </div>
        <button
          type="button"
          class="rounded-button primary-button full-width ${isSaving ? "saving" : ""}"
          ?disabled=${isSaving || !this.#hasChanges}
          @click=${() => this.#save()}
        >
          ${isSaving ? html`<span>Saving...</span><span class="spinner"></span>` : "Save changes"}
        </button>`,
      this.dialog,
    );
  }

  /**
   * `change` gets the new value of one switch and returns both, since replies are not to be had
   * without posts. Turning Posts off from { post: true, reply: true } gives both false; turning
   * Replies on from both false gives both true.
   */
  #switchTemplate(
    label: string,
    isOn: boolean,
    change: (isOn: boolean) => ActivitySubscription,
  ): TemplateResult {
    const onChange = (event: CustomEvent<{ checked: boolean }>) => {
      this.#wanted = change(event.detail.checked);
      this.draw();
    };
    return html`<div class="switch-row">
      <span aria-hidden="true">${label}</span>
      <toggle-switch
        label=${label}
        ?checked=${isOn}
        ?disabled=${this.#isSaving}
        @change=${onChange}
      ></toggle-switch>
    </div>`;
  }

  #save(): void {
    // Set before the event goes out: listeners run during `dispatchEvent` and may call back at
    // once.
    this.#isSaving = true;
    this.#error = null;
    this.draw();
    const detail: SaveSubscriptionDetail = {
      activitySubscription: { ...this.#wanted },
      successCallback: () => {
        this.#isSaving = false;
        void this.close();
      },
      errorCallback: (message) => {
        this.#isSaving = false;
        // An empty message falls back to the general one, just as a missing one does.
        this.#error = message || "Please try again.";
        this.draw();
        // Comes after the draw, because a button that is still disabled cannot take the focus.
        this.regainFocus(".primary-button");
      },
    };
    // The event does not bubble, so the listener has to be on this element.
    this.dispatchEvent(new CustomEvent("save-subscription", { detail }));
  }
}
PostNotificationsDialog.register();
