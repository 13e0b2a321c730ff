/*
 * Draws the parts of a list page that surround its contents: the header, the pin button, the
 * subscription button and the menu with further actions. The templates keep no state; each is
 * built from the list and flags it is given, and clicks go to the handlers passed in. The two
 * menus are put together when their button is pressed, not when the page is drawn.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { cdnImageUrl, formatHandle, isModerationList } from "../../core/dataHelpers.ts";
import { pinIconTemplate } from "../../core/icons.ts";
import { getPermalinkForList, getPermalinkOrigin, linkToProfile } from "../../core/navigation.ts";
import { classnames, showStandIn } from "../../core/utils.ts";
import type { ListView } from "../../core/wire.ts";
import type { InteractionHandlers } from "../../interactionHandlers/interactionHandlers.ts";
import { getMenuPosition } from "../../ui/menus/menuPosition.ts";
import { copyToClipboard, menuGroupTemplate, openContextMenu } from "../../ui/menus/menus.ts";
import { richTextTemplate } from "../../ui/text/richText.ts";

/**
 * Serves both for a list without an avatar and for one whose image fails to load.
 */
const FALLBACK_AVATAR = "/img/list-avatar-fallback.svg";

/**
 * The kind of list is part of the line about the creator, so a list without a creator shows
 * neither. A user's own moderation list reads "Moderation list by you", somebody else's ends with
 * their handle.
 */
export function listHeaderTemplate(list: ListView, { isOwn }: { isOwn: boolean }): TemplateResult {
  const { name, avatar, creator, description, descriptionFacets } = list;
  const kind = isModerationList(list) ? "Moderation list" : "List";
  return html`<div class="list-header">
    <img
      class="list-header-avatar"
      src=${avatar ? cdnImageUrl(avatar) : FALLBACK_AVATAR}
      alt=""
      @error=${(event: Event) => showStandIn(event, FALLBACK_AVATAR)}
    />
    <div class="list-header-text">
      <h1 class="list-header-name" dir="auto">${name}</h1>
      ${
        creator
          ? html`<div class="list-header-creator"
              >${kind} by
              <a href=${linkToProfile(creator)} data-hover-did=${creator.did}>${isOwn ? "you" : formatHandle(creator)}</a></div
            >`
          : nothing
      }
    </div>
    ${
      description
        ? html`<div class="list-header-description" dir="auto"
            >${richTextTemplate({ text: description, facets: descriptionFacets })}</div
          >`
        : nothing
    }
  </div>`;
}

/**
 * The label names what a click will do, not the present state: a pinned list is offered as "Unpin
 * list". The state itself shows in the class and the filled icon.
 */
export function listPinButtonTemplate(isPinned: boolean, onClick: () => unknown): TemplateResult {
  return html`<button
    type="button"
    class=${classnames("icon-button pin-button", { pinned: isPinned })}
    aria-label=${isPinned ? "Unpin list" : "Pin list"}
    @click=${onClick}
  >${pinIconTemplate({ filled: isPinned })}</button>`;
}

/** Takes the accounts of a moderation list out of the reader's sight, or brings them back. */
export function listSubscriptionButtonTemplate(
  list: ListView,
  handler: InteractionHandlers["listInteractionHandler"],
): TemplateResult {
  // A list may come without viewer data. Both values are then undefined and the list is treated as
  // not subscribed.
  const { muted, blocked } = list.viewer ?? {};
  // Muting is looked at first. For a list that is both muted and blocked the button reads "Unmute
  // list", and it offers to unblock once the mute is gone. Label and action test the same value,
  // so they cannot disagree.
  if (muted || blocked) {
    return html`<button
      type="button"
      class="rounded-button small-button subscribed"
      @click=${() => (muted ? handler.handleUnmuteList(list) : handler.handleUnblockList(list))}
    >${muted ? "Unmute list" : "Unblock list"}</button>`;
  }
  // Muting and blocking are separate ways to subscribe, so the choice is left to a menu placed by
  // the press that opened it.
  const openMenu = (event: Event) =>
    openContextMenu(
      getMenuPosition(event),
      menuGroupTemplate(
        { icon: "speaker-slash-line", label: "Mute accounts", onClick: () => handler.handleMuteList(list) },
        { icon: "user-x-line", label: "Block accounts", onClick: () => handler.handleBlockList(list) },
      ),
    );
  return html`<button
    type="button"
    class="rounded-button small-button primary-button"
    aria-haspopup="menu"
    @click=${openMenu}
  >Subscribe</button>`;
}

/**
 * What the owner of a list can do from the menu. The three come together or not at all, as the
 * menu takes the whole object or null.
 */
export interface OwnListActions {
  onAddPeople: () => unknown;
  onEdit: () => unknown;
  onDelete: () => unknown;
}

/** `ownActions` is null for somebody else's list. */
export function listMenuButtonTemplate(list: ListView, ownActions: OwnListActions | null): TemplateResult {
  const permalink = getPermalinkForList(list);
  // Opening and copying the link are there for everybody. With ownActions the first group gains an
  // entry for adding people and a second group follows for editing and deleting. Without them the
  // spread adds an empty array and the second group is nothing.
  const openMenu = (event: Event) =>
    openContextMenu(
      getMenuPosition(event),
      html`${menuGroupTemplate(
        {
          icon: "open-line",
          label: `Open in ${new URL(getPermalinkOrigin()).hostname}`,
          onClick: () => window.open(permalink, "_blank", "noopener"),
        },
        {
          icon: "link-line",
          label: "Copy link to list",
          onClick: () => copyToClipboard(permalink, "Link copied to clipboard"),
        },
        ...(ownActions
          ? [{ icon: "user-plus-line", label: "Add people to list", onClick: ownActions.onAddPeople }]
          : []),
      )}${
        ownActions
          ? menuGroupTemplate(
              { icon: "settings-cog-line", label: "Edit list details", onClick: ownActions.onEdit },
              {
                icon: "delete-bin-line",
                label: "Delete list",
                itemStyle: "danger",
                onClick: ownActions.onDelete,
              },
            )
          : nothing
      }`,
    );
  return html`<button
    type="button"
    class="icon-button header-more-button"
    aria-label="More options"
    aria-haspopup="menu"
    @click=${openMenu}
  >...</button>`;
}
