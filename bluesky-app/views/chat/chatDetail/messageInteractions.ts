import { showToast } from "../../../core/page/toasts.ts";
import { untrack } from "../../../core/signals.ts";
import { canHover, getScrollBehavior, isMobileViewport, raf } from "../../../core/utils.ts";
import type { MessageView } from "../../../core/wire.ts";
import type { DataLayer } from "../../../dataLayer/dataLayer.ts";
import { getMenuPosition } from "../../../ui/menus/menuPosition.ts";
import { menuItemTemplate, openContextMenu } from "../../../ui/menus/menus.ts";
import type { MessageActions } from "../../../ui/messages/messages.ts";
import {
  EMOJI_REACTION_LIMIT,
  hasAlreadyReacted,
  hasReachedReactionLimit,
} from "../../../ui/messages/reactionBubbles.ts";
import type { ChatDetailState } from "./state.ts";

const KEEPS_SELECTION = ".message-line, .reaction-palette, .message-buttons";
const HIGHLIGHT = "highlighted";

interface Options {
  root: HTMLElement;
  convoId: string;
  dataLayer: DataLayer;
  state: ChatDetailState;
  setReply: (message: MessageView) => unknown;
}

/** What can be done with a message: choosing it, reacting to it, replying to it, going to the one that it answers. */
export class MessageInteractions implements MessageActions {
  readonly #options: Options;

  constructor(options: Options) {
    this.#options = options;
  }

  handleMessageClick(messageId: string): void {
    // There the buttons show under the pointer.
    if (!isMobileViewport() && canHover()) return;
    const { $activeMessageId, $paletteMessageId } = this.#options.state;
    if (untrack(() => $activeMessageId.get()) === messageId) {
      this.clearMessageSelection();
      return;
    }
    $activeMessageId.set(messageId);
    $paletteMessageId.set(null);
  }

  handleRootClick({ target }: Event): void {
    const { $activeMessageId, $paletteMessageId } = this.#options.state;
    if (untrack(() => $activeMessageId.get() ?? $paletteMessageId.get()) === null) return;
    if (target instanceof Element && target.closest(KEEPS_SELECTION)) return;
    this.clearMessageSelection();
  }

  /** With the palette goes the button that had the keyboard; it goes on from the message's own. */
  #leavePalette(): void {
    const pressed = this.#options.root.querySelector(".reaction-palette :focus-visible");
    pressed?.closest(".message-row")?.querySelector<HTMLElement>(".message-buttons button")?.focus();
  }

  clearMessageSelection(): void {
    this.#leavePalette();
    this.#options.state.$activeMessageId.set(null);
    this.#options.state.$paletteMessageId.set(null);
  }

  openMessageContextMenu(event: Event, { message }: { message: MessageView }): void {
    const { $activeMessageId } = this.#options.state;
    const previousId = untrack(() => $activeMessageId.get());
    $activeMessageId.set(message.id);
    let isReplyWanted = false;
    const reply = menuItemTemplate({
      icon: "corner-down-right-line",
      label: "Reply",
      onClick: () => {
        isReplyWanted = true;
      },
    });
    const menu = openContextMenu(getMenuPosition(event), reply);
    menu.querySelector("dialog")?.addEventListener("close", () => {
      if (untrack(() => $activeMessageId.get()) === message.id) $activeMessageId.set(previousId);
      // Only now can the text field take the focus.
      if (isReplyWanted) this.#options.setReply(message);
    });
  }

  scrollToAndHighlightMessage(messageId: string): void {
    const row = this.#options.root.querySelector<HTMLElement>(`[data-message-id="${CSS.escape(messageId)}"]`);
    if (!row) return;
    row.scrollIntoView({ behavior: getScrollBehavior(), block: "center" });
    this.triggerHighlightAnimation(row);
  }

  triggerHighlightAnimation(row: HTMLElement): void {
    // The row's class belongs to its template. Reading the width starts a running highlight anew.
    row.removeAttribute(`data-${HIGHLIGHT}`);
    void row.offsetWidth;
    row.setAttribute(`data-${HIGHLIGHT}`, "");
    const onEnd = ({ animationName }: AnimationEvent) => {
      if (animationName !== "message-highlight") return;
      row.removeEventListener("animationend", onEnd);
      row.removeAttribute(`data-${HIGHLIGHT}`);
    };
    row.addEventListener("animationend", onEnd);
  }

  // Reactions

  async handleEmojiTriggerClick(messageId: string): Promise<void> {
    const { root, state } = this.#options;
    state.$activeMessageId.set(messageId);
    const isOpen = untrack(() => state.$paletteMessageId.get()) === messageId;
    state.$paletteMessageId.set(isOpen ? null : messageId);
    await raf();
    await raf();
    // Below the newest message it would lie under the text field.
    root.querySelector(".reaction-palette")?.scrollIntoView({ block: "nearest" });
  }

  openReactions(messageId: string): void {
    this.#options.state.$reactionsDialogMessageId.set(messageId);
  }

  getMessage(messageId: string): MessageView | null {
    const { dataLayer, convoId } = this.#options;
    const page = untrack(() => dataLayer.derived.$hydratedConvoMessages.get(convoId));
    const message = page?.messages.find(({ id }) => id === messageId);
    return message && "text" in message ? message : null;
  }

  async handleEmojiSelect(emoji: string, messageId: string, currentUserDid: string): Promise<void> {
    const { dataLayer, convoId } = this.#options;
    const message = this.getMessage(messageId);
    if (
      message &&
      !hasAlreadyReacted(message, currentUserDid, emoji) &&
      hasReachedReactionLimit(message, currentUserDid)
    ) {
      showToast(`You cannot add more than ${EMOJI_REACTION_LIMIT} emoji reactions`, { style: "info" });
      return;
    }
    try {
      await dataLayer.mutations.addMessageReaction(convoId, messageId, emoji, currentUserDid);
    } catch (error) {
      console.error("Failed to add emoji reaction", error);
      showToast("Failed to add emoji reaction", { style: "error" });
      return;
    }
    // By now the user may have chosen another message.
    const { $activeMessageId, $paletteMessageId } = this.#options.state;
    if (untrack(() => $paletteMessageId.get()) === messageId) this.#leavePalette();
    for (const $id of [$activeMessageId, $paletteMessageId]) {
      if (untrack(() => $id.get()) === messageId) $id.set(null);
    }
  }

  async handleReactionRemove(emoji: string, messageId: string, currentUserDid: string): Promise<void> {
    const { dataLayer, convoId } = this.#options;
    try {
      await dataLayer.mutations.removeMessageReaction(convoId, messageId, emoji, currentUserDid);
    } catch (error) {
      console.error("Failed to remove emoji reaction", error);
      showToast("Failed to remove emoji reaction", { style: "error" });
    }
  }
}
