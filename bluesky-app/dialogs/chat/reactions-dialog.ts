import { html, render, type TemplateResult } from "lit-html";
import { getDisplayName, groupReactions, hasValidHandle } from "../../core/dataHelpers.ts";
import type { DragToDismissOptions } from "../../core/page/dragHelpers.ts";
import { getScrollBehavior } from "../../core/utils.ts";
import type { ChatProfile, MessageView, Profile, ReactionView } from "../../core/wire.ts";
import type { DataLayer } from "../../dataLayer/dataLayer.ts";
import { Connection } from "../../ui/drawing/connection.ts";
import { avatarTemplate } from "../../ui/people/avatar.ts";
import { SheetElement } from "../../ui/sheets/sheet-element.ts";
import { sheetHeaderTemplate } from "../../ui/sheets/sheetHeader.ts";

const ALL = "all";

/** Who reacted to a message of a group, and with what. The user's own reactions can be taken back here. */
export class ReactionsDialog extends SheetElement {
  messageId: string | null = null;
  convoId: string | null = null;
  currentUserDid: string | null = null;
  dataLayer: DataLayer | null = null;
  /** One emoji, or all. */
  _activeFilter = ALL;
  protected readonly closingEvent = "close";
  readonly #connection = new Connection();

  override connectedCallback(): void {
    const isFirst = !this.dialog.isConnected;
    super.connectedCallback();
    if (!isFirst || !this.isConnected) return;
    const frame = requestAnimationFrame(() => {
      if (this._getMessage()?.reactions?.length) this.open();
      // Its host must not keep a sheet that never opens.
      else this.dispatchEvent(new CustomEvent(this.closingEvent));
    });
    this.#connection.add(() => cancelAnimationFrame(frame));
  }

  override disconnectedCallback(): void {
    super.disconnectedCallback();
    if (!this.isConnected) this.#connection.end();
  }

  protected override getDragOptions(): Partial<DragToDismissOptions> {
    return { scrollContainer: this.dialog.querySelector(".reaction-list") };
  }

  _getMessage(): MessageView | null {
    if (!this.convoId || !this.messageId) return null;
    const page = this.dataLayer?.derived.$convoMessages.get(this.convoId);
    const message = page?.messages.find(({ id }) => id === this.messageId);
    return message && "reactions" in message ? message : null;
  }

  _getProfile(did: string): ChatProfile | Profile | null {
    const profiles = this.convoId ? this.dataLayer?.derived.$convoProfiles.get(this.convoId) : null;
    return profiles?.find((profile) => profile.did === did) ?? null;
  }

  protected draw(): void {
    const reactions = this._getMessage()?.reactions ?? [];
    if (reactions.length === 0) {
      void this.close();
      return;
    }
    const groups = groupReactions(reactions);
    if (!groups.some(({ value }) => value === this._activeFilter)) this._activeFilter = ALL;
    const visible = reactions.filter(
      ({ value }) => this._activeFilter === ALL || this._activeFilter === value,
    );
    const isOwn = ({ sender }: ReactionView) => sender.did === this.currentUserDid;
    const rows = [...visible.filter(isOwn), ...visible.filter((reaction) => !isOwn(reaction))];
    this.dialog.classList.add("reactions-dialog");
    this.dialog.setAttribute("aria-labelledby", "reactions-title");
    render(
      html`${sheetHeaderTemplate({
        titleId: "reactions-title",
        title: "Reactions",
        isTitleFocused: true,
        onClose: () => this.close(),
        closeLabel: "Close reactions",
      })}
        <div class="reaction-tabs" role="tablist">
          ${this.#tabTemplate(ALL, `All ${reactions.length}`)}
          ${groups.map(({ value, count }) => this.#tabTemplate(value, `${value} ${count}`))}
        </div>
        <div class="reaction-list sheet-scroll-region">
          ${rows.map((reaction) => this.#rowTemplate(reaction, isOwn(reaction)))}
        </div>`,
      this.dialog,
    );
  }

  #tabTemplate(filter: string, label: string): TemplateResult {
    const isActive = filter === this._activeFilter;
    return html`<button
      type="button"
      role="tab"
      class="reaction-tab"
      aria-selected=${String(isActive)}
      @click=${() => this._onTabClick(filter)}
    >
      ${label}
    </button>`;
  }

  #rowTemplate({ value, sender }: ReactionView, isOwn: boolean): TemplateResult {
    const profile = this._getProfile(sender.did);
    const name = profile ? getDisplayName(profile) : "Someone";
    const handle = profile && hasValidHandle(profile) ? `@${profile.handle}` : "";
    return html`<button
      type="button"
      class="reaction-row"
      aria-label=${isOwn ? `Tap to remove your ${value} reaction` : `${name} reacted ${value}`}
      ?disabled=${!isOwn}
      @click=${() => this._onRemoveSelfReaction(value)}
    >
      ${
        profile
          ? avatarTemplate({ author: profile, clickAction: "none" })
          : html`<div class="avatar-container"><div class="avatar-placeholder"></div></div>`
      }
      <span class="reaction-row-names">
        <strong dir="auto">${name}</strong>
        <span class="secondary-text">${isOwn ? "Tap to remove" : handle}</span>
      </span>
      <span class="reaction-row-emoji">${value}</span>
    </button>`;
  }

  _onTabClick(filter: string): void {
    this._activeFilter = filter;
    this.draw();
    requestAnimationFrame(() => this._scrollActiveTabIntoView());
  }

  _scrollActiveTabIntoView(): void {
    this.dialog
      .querySelector('[role="tab"][aria-selected="true"]')
      ?.scrollIntoView({ behavior: getScrollBehavior(), block: "nearest", inline: "center" });
  }

  _onRemoveSelfReaction(emoji: string): void {
    this.dispatchEvent(new CustomEvent("remove-reaction", { detail: { emoji } }));
  }
}
ReactionsDialog.register();
