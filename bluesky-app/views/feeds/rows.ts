/*
 * Builds the row of one pinned item for the pinned feeds screen, both for reading and for editing.
 * The kind of item decides icon, link and author line; the mode decides what stands on the right:
 * an arrow, or the buttons to unpin and move. The rows hold no state: buttons report the item's
 * address through the callbacks, and the owner draws again.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { NETWORK_ACCOUNT_HANDLE } from "../../core/config.ts";
import { formatHandle } from "../../core/dataHelpers.ts";
import {
  chevronRightIconTemplate,
  homeIconTemplate,
  menuIconTemplate,
  pinIconTemplate,
} from "../../core/icons.ts";
import { linkToFeed, linkToList } from "../../core/navigation.ts";
import type { HydratedPinnedItem } from "../../dataLayer/derived.ts";
import { feedsListItemTemplate } from "../../ui/lists/feedRows.ts";

export interface PinnedItemOptions {
  currentUserDid: string | null;
  isEditing: boolean;
  isSaving: boolean;
  /**
   * False when one feed is left, so that the last one cannot be removed.
   */
  canUnpin: boolean;
  onUnpin: (value: string) => unknown;
  /** By one place, up (-1) or down (1). */
  onMove: (value: string, step: -1 | 1) => unknown;
}

/**
 * Unpinning and moving both name the item by its address and not by its position, so a click means
 * the right item even after the order has changed. The buttons stop their clicks from reaching the
 * row around them, which may be a link.
 */
function editButtonsTemplate(
  { uri, displayName }: HydratedPinnedItem,
  { isSaving, canUnpin, onUnpin, onMove }: PinnedItemOptions,
): TemplateResult {
  const handleKeyDown = (event: KeyboardEvent) => {
    // Other keys pass through untouched, so Tab still leaves the handle.
    if (event.key !== "ArrowUp" && event.key !== "ArrowDown") return;
    // Arrow keys would otherwise scroll the page while the row moves.
    event.preventDefault();
    onMove(uri, event.key === "ArrowUp" ? -1 : 1);
  };
  // Without permission to unpin the button is left out altogether, while a running save merely
  // disables it.
  return html`${
    canUnpin
      ? html`<button
          type="button"
          class="icon-button pin-button pinned"
          aria-label="Unpin"
          title=${`Unpin ${displayName}`}
          ?disabled=${isSaving}
          @click=${(event: Event) => {
            event.stopPropagation();
            onUnpin(uri);
          }}
        >${pinIconTemplate({ filled: true })}</button>`
      : nothing
  }<button
      type="button"
      class="icon-button feeds-list-item-drag-handle"
      aria-label="Drag to reorder"
      ?disabled=${isSaving}
      @click=${(event: Event) => event.stopPropagation()}
      @keydown=${handleKeyDown}
    >${menuIconTemplate()}</button>`;
}

/**
 * Gives "Feed by you" when the creator's DID equals the reader's, else the formatted handle. An
 * unknown creator gives null, and so does no line at all.
 */
const byLine = (kind: string, creator: { did: string; handle: string } | undefined, ownDid: string | null) =>
  creator ? `${kind} by ${creator.did === ownDid ? "you" : formatHandle(creator)}` : null;

/** One home tab, as the reader arranges them. */
export function pinnedItemTemplate(item: HydratedPinnedItem, options: PinnedItemOptions): TemplateResult {
  const { currentUserDid, isEditing } = options;
  // The pinned value identifies the row on the page: the screen uses it to read the order after a
  // drag and to find the handle that should get the focus back.
  const shared = { title: item.displayName, pinnedValue: item.uri };
  // Handled first because the timeline has no page of its own to link to. For the same reason it
  // shows no arrow outside editing mode.
  if (item.type === "timeline") {
    return feedsListItemTemplate({
      ...shared,
      href: null,
      icon: homeIconTemplate({ filled: true }),
      creatorLine: `Feed by @${NETWORK_ACCOUNT_HANDLE}`,
      rightItem: isEditing ? editButtonsTemplate(item, options) : nothing,
    });
  }
  const rightItem = isEditing ? editButtonsTemplate(item, options) : chevronRightIconTemplate();
  // After this branch the item can only be a feed, which is what the last return relies on for its
  // link.
  if (item.type === "list") {
    return feedsListItemTemplate({
      ...shared,
      href: linkToList(item.data),
      avatar: item.data.avatar,
      fallbackAvatar: "/img/list-avatar-fallback.svg",
      creatorLine: byLine("List", item.data.creator, currentUserDid),
      rightItem,
    });
  }
  return feedsListItemTemplate({
    ...shared,
    href: linkToFeed(item.data),
    avatar: item.data.avatar,
    fallbackAvatar: "/img/feed-avatar-fallback.svg",
    creatorLine: byLine("Feed", item.data.creator, currentUserDid),
    rightItem,
  });
}
