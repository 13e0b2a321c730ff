/*
 * Draws a message field with an emoji picker and a send button, and hands finished messages to its
 * surroundings as "send" events. Input from the field is copied to messageText, which the limits,
 * the button and sending all go by. The element neither delivers nor clears anything itself: the
 * listener sets the loading attribute while a message is on its way and calls onSuccess once it
 * has arrived. That call has to come no later than the code that removes loading, because a
 * microtask then sends what was entered meanwhile and forgets the rest.
 */
import { html, nothing, render } from "lit-html";
import { emojiIconTemplate, sendIconTemplate } from "../../core/icons.ts";
import {
  askBeforeLeaving,
  getByteLength,
  graphemeCount,
  hasKeyboardInput,
  isComposingKey,
} from "../../core/utils.ts";
import { Component } from "../../ui/drawing/component.ts";
import type { EmojiPickerDialog } from "../text-input/emoji-picker-dialog.ts";
import "../text-input/emoji-picker-dialog.ts";
import "../text-input/rich-text-input.ts";
import type { RichTextInput, RichTextInputDetail } from "../text-input/rich-text-input.ts";

/** The network's limits for one message. */
const MAX_MESSAGE_GRAPHEMES = 1000;
/**
 * Applies besides the grapheme limit: 401 family emoji of 25 bytes each are few graphemes but
 * 10,025 bytes.
 */
const MAX_MESSAGE_BYTES = 10_000;

export interface ChatInputSendDetail {
  message: string;
  /** To be called once the message is delivered: it takes that out of the field. */
  onSuccess: () => void;
}
export interface ChatInputChangeDetail {
  text: string;
  /**
   * Null when code set the text, as when a delivered message is taken out.
   */
  inputType: string | null;
}

/**
 * Takes out the first occurrence only and trims the start of what is left: "one two" without "one"
 * is "two". A text that isn't found leaves everything untouched, blanks included.
 */
function removeText(from: string, text: string): string {
  const start = from.indexOf(text);
  return start < 0 ? from : (from.slice(0, start) + from.slice(start + text.length)).trimStart();
}

/** The field of a conversation, with an emoji picker and a send button. */
export class ChatInput extends Component {
  static observedAttributes = ["disabled", "loading", "has-embed"];
  messageText = "";
  ownServer: RichTextInput["ownServer"] = null;
  /**
   * Keeps attribute changes from drawing before the element is connected, and a moved element from
   * being built twice.
   */
  #isBuilt = false;
  #reportedHeight: number | null = null;
  /**
   * Where the caret stood when the picker was opened; takeOut shifts it if text before it
   * disappears.
   */
  #emojiPosition: number | null = null;
  /** All that stood in the field when Enter was pressed while a message was on its way. */
  #enteredText = "";
  /** What of that goes out next. */
  #nextMessage = "";

  get disabled(): boolean {
    return this.hasAttribute("disabled");
  }
  get loading(): boolean {
    return this.hasAttribute("loading");
  }
  get #field(): RichTextInput | null {
    return this.querySelector<RichTextInput>("rich-text-input");
  }
  get #emojiPicker(): EmojiPickerDialog | null {
    return this.querySelector<EmojiPickerDialog>("emoji-picker-dialog");
  }

  connectedCallback(): void {
    if (!this.isConnected || this.#isBuilt) return;
    this.#isBuilt = true;
    this.#render();
    this.#reportHeight();
  }

  attributeChangedCallback(): void {
    if (!this.#isBuilt) return;
    this.#render();
    // Not while the conversation is being drawn.
    if (!this.loading) queueMicrotask(() => this.#sendNext());
  }

  override focus(options?: FocusOptions): void {
    this.#field?.focus(options);
  }

  override blur(): void {
    this.#field?.blur();
  }

  /**
   * Measures the text as it stands, blanks at the ends included; exactly 1000 graphemes or 10,000
   * bytes still pass.
   */
  #isOverLimit(): boolean {
    return (
      getByteLength(this.messageText) > MAX_MESSAGE_BYTES ||
      graphemeCount(this.messageText) > MAX_MESSAGE_GRAPHEMES
    );
  }

  #hasContent(): boolean {
    return this.messageText.trim() !== "" || this.hasAttribute("has-embed");
  }

  /** Whoever writes faster than the line had both messages run into one. */
  #sendNext(): void {
    const next = this.#nextMessage.trim();
    // Cleared even if nothing goes out, so that after a failure no old entry is sent later.
    this.#enteredText = "";
    this.#nextMessage = "";
    // The writer may have changed or deleted the words since Enter; then they are not sent.
    if (next && this.messageText.includes(next)) this.#handleSend(next);
  }

  #handleSend(message = this.messageText.trim()): void {
    // Enter and the queued message get here without the button, so its disabled state alone
    // wouldn't hold them back.
    if (this.disabled || this.loading || this.#isOverLimit() || !this.#hasContent()) return;
    const detail: ChatInputSendDetail = { message, onSuccess: () => this.takeOut(message) };
    this.dispatchEvent(new CustomEvent("send", { detail }));
  }

  /** What was written since the message went out stays. */
  takeOut(message: string): void {
    // With "one\ntwo" entered and "one" delivered, "two" is next. This comes before the early
    // return, so it happens even if the field no longer holds the message.
    this.#nextMessage = removeText(this.#enteredText, message);
    const field = this.#field;
    const start = field?.text.indexOf(message) ?? -1;
    if (!field || start < 0) return;
    const hasFocus = field.contains(document.activeElement);
    // Read before setText replaces the content it refers to.
    const cursor = field.getCursor() ?? 0;
    const rest = removeText(field.text, message);
    const removedCount = field.text.length - rest.length;
    // Positions before the message stay, those inside it fall back to its start, and those behind
    // move left by all that was removed, trimmed blanks included: 8 becomes 4 when "one " goes
    // from the start.
    const follow = (position: number) =>
      position > start ? Math.max(start, position - removedCount) : position;
    field.setText(rest);
    if (this.#emojiPosition !== null) this.#emojiPosition = follow(this.#emojiPosition);
    if (rest && hasFocus) field.setCursor(follow(cursor));
  }

  /** Where the keyboard is on the screen, its Enter key is the only way to a new line. */
  #handleKeyDown(event: KeyboardEvent): void {
    if (event.defaultPrevented || isComposingKey(event)) return;
    if (event.key !== "Enter" || event.shiftKey || !hasKeyboardInput()) return;
    if (this.loading) {
      // The key is not prevented, so it also begins a new line, which keeps the entries apart. A
      // further Enter overwrites this with the longer text, and all of it goes out as one message.
      this.#enteredText = this.messageText;
      return;
    }
    // Also when sending is refused, so Enter on a blank or overlong text adds no line.
    event.preventDefault();
    this.#handleSend();
  }

  #handleInput({ text, inputType }: RichTextInputDetail): void {
    // Set before drawing, which reads it for the notice and the button; the height is measured
    // last, because the notice can change it.
    this.messageText = text;
    this.#render();
    this.#reportHeight();
    const detail: ChatInputChangeDetail = { text, inputType };
    this.dispatchEvent(new CustomEvent("input-change", { detail }));
  }

  #reportHeight(): void {
    const { height } = this.getBoundingClientRect();
    if (height === this.#reportedHeight) return;
    this.#reportedHeight = height;
    this.dispatchEvent(new CustomEvent("height-change", { detail: { height } }));
  }

  #handleEmojiButtonClick(button: HTMLElement): void {
    const picker = this.#emojiPicker;
    if (picker?.isOpen) {
      picker.close();
      return;
    }
    // Remembered now, since the caret may be gone from the field once the picker has the focus.
    this.#emojiPosition = this.#field?.getCursor() ?? null;
    picker?.open(button);
  }

  /** The picker goes first: while it is open, the field can't take the focus. */
  #handleEmojiSelect(emoji: string): void {
    this.#emojiPicker?.close();
    this.#field?.insertText(emoji, this.#emojiPosition ?? undefined);
    this.focus();
  }

  /**
   * Draws into the element itself, without a shadow root, which is why querySelector finds the
   * parts. lit-html updates the existing nodes, so the field survives each drawing. Preventing
   * mousedown on the send button keeps the focus in the field.
   */
  #render(): void {
    const { disabled, loading } = this;
    const isOverLimit = this.#isOverLimit();
    render(
      html`<div class="chat-input-bar">
        <div class="chat-input-box">
          <rich-text-input
            .ownServer=${this.ownServer}
            placeholder="Write a message"
            typeahead-direction="up"
            ?disabled=${disabled}
            @input=${(event: CustomEvent<RichTextInputDetail>) => this.#handleInput(event.detail)}
            @keydown=${(event: KeyboardEvent) => this.#handleKeyDown(event)}
          ></rich-text-input>
          <button
            type="button"
            class="icon-button chat-input-emoji-button"
            aria-label="Open emoji picker"
            ?disabled=${disabled}
            @click=${(event: { currentTarget: HTMLElement }) => this.#handleEmojiButtonClick(event.currentTarget)}
          >
            ${emojiIconTemplate()}
          </button>
          <emoji-picker-dialog
            @select=${(event: CustomEvent<{ emoji: string }>) => this.#handleEmojiSelect(event.detail.emoji)}
          ></emoji-picker-dialog>
        </div>
        <button
          type="button"
          class="icon-button chat-input-send-button"
          aria-label="Send message"
          aria-busy=${String(loading)}
          ?disabled=${disabled || loading || isOverLimit || !this.#hasContent()}
          @mousedown=${(event: MouseEvent) => event.preventDefault()}
          @click=${() => this.#handleSend()}
        >
          ${loading ? html`<span class="spinner"></span>` : sendIconTemplate()}
        </button>
      </div>
      ${isOverLimit ? html`<p class="chat-input-notice" role="status">Message is too long</p>` : nothing}`,
      this,
    );
  }
}
// Happens on import, so importing the module for its side effect is enough to use the element.
ChatInput.register();

/** An unsent message goes with the page, also when that is left because the session has ended. */
askBeforeLeaving(() =>
  [...document.querySelectorAll<ChatInput>("chat-input")].some(
    ({ messageText }) => messageText.trim() !== "",
  ),
);
