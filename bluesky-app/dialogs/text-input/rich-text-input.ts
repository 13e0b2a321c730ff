/*
 * Defines a custom element that edits plain text in a contenteditable block and keeps that text,
 * with its facets, as its state. Typing reaches the block first: "beforeinput" stores the caret,
 * then "input" reads the text back, records it for undo, detects facets and repaints. Pasting,
 * chosen mentions, undo and the page's own calls go the other way, setting the text and then
 * painting the block from it. Both ways end in a custom "input" event with text, facets and input
 * type.
 */
import { html, render } from "lit-html";
import { type DetectedFacet, getUnresolvedFacetsFromText } from "../../core/richText/facetHelpers.ts";
import { isComposingKey } from "../../core/utils.ts";
import { Component } from "../../ui/drawing/component.ts";
import {
  getContentEditableText,
  getCursorPosition,
  getSelectedChars,
  paintFacets,
  setCursorPosition,
} from "./rich-text-input/editableText.ts";
import { EditHistory, type TextState } from "./rich-text-input/editHistory.ts";
import { MentionTypeahead, type OwnServer } from "./rich-text-input/mentionTypeahead.ts";

export interface RichTextInputDetail {
  text: string;
  facets: DetectedFacet[];
  /** "insertFromPaste", another type that browsers give to changes, or null when the change came from the page. */
  inputType: string | null;
}

/** Behind these the network sees no mention, unlike in an e-mail address, where none is meant. */
const NO_MENTION_AFTER = /[^\s(\w]$/;

function getPastedText(data: DataTransfer | null): string {
  // Lines beginning with "#" are comments in this format. It is read only when the plain text is
  // missing or empty, and null data ends as an empty string.
  const addresses = () =>
    (data?.getData("text/uri-list") ?? "").split(/\r?\n/).filter((line) => line && !line.startsWith("#"));
  return data?.getData("text/plain") || addresses().join("\n");
}

/** A field for plain text that shows links, tags and mentions in it, and offers accounts for mentions. */
export class RichTextInput extends Component {
  static observedAttributes = ["disabled", "autofocus", "placeholder"];
  text = "";
  facets: DetectedFacet[] = [];
  placeholder = "";
  typeaheadDirection: "up" | "down" = "down";
  ownServer: OwnServer | null = null;
  isComposing = false;
  #editable: HTMLElement | null = null;
  #typeahead: MentionTypeahead | null = null;
  readonly #history = new EditHistory();
  /**
   * Taken before the browser edits, because by the "input" event the caret has already moved. Undo
   * returns to it.
   */
  #cursorBeforeInput = 0;

  get disabled(): boolean {
    return this.hasAttribute("disabled");
  }

  connectedCallback(): void {
    if (!this.isConnected) return;
    // Done once: an element that is moved in the page keeps its block and listeners and is only
    // painted again.
    if (!this.#editable) {
      this.typeaheadDirection = this.getAttribute("typeahead-direction") === "up" ? "up" : "down";
      this.#render();
      this.#editable = this.querySelector<HTMLElement>(".rich-text-input-editable");
      if (this.#editable) this.#setUp(this.#editable);
    }
    // Text set before the element was connected had no block to be painted into, so it appears
    // here.
    this.#paint();
  }

  disconnectedCallback(): void {
    this.#typeahead?.reset();
  }

  attributeChangedCallback(name: string): void {
    if (name === "placeholder") this.placeholder = this.getAttribute("placeholder") ?? "";
    // Attributes in the markup are reported before the block exists; the first rendering is left
    // to connectedCallback.
    if (this.#editable) this.#render();
  }

  /** The caret stays where it was in this field, or begins at the end of the text. */
  override focus(options?: FocusOptions): void {
    // Asked before focusing, which may itself bring the selection into the block.
    const hadCaret = this.contains(document.getSelection()?.anchorNode ?? null);
    this.#editable?.focus(options);
    if (!hadCaret && this.text) this.setCursor(this.text.length);
  }

  override blur(): void {
    this.#editable?.blur();
  }

  getCursor(): number | null {
    return this.#editable && getCursorPosition(this.#editable);
  }

  setCursor(position: number): void {
    if (this.#editable) setCursorPosition(this.#editable, this.#clamp(position));
  }

  /** Begins a new text: what was there before can't come back by undo. */
  setText(text: string): void {
    this.#history.clear();
    this.#typeahead?.reset();
    // Without a cursor the change doesn't pull the focus here. Line ends become one "\n", since
    // offsets count one unit for each: "a\r\nb" has length 3 afterwards.
    this.#change({ text: text.replaceAll(/\r\n?/g, "\n") }, null);
  }

  /**
   * By default the text goes in at the caret. A selection elsewhere on the page counts as the end
   * of the text, none at all as its start.
   */
  insertText(text: string, position: number = this.getCursor() ?? this.text.length): void {
    this.#typeahead?.reset();
    this.#replace(position, position, text, null);
  }

  #setUp(editable: HTMLElement): void {
    this.#typeahead = new MentionTypeahead(editable, {
      // Passed as functions, so that a direction or server set later still counts.
      getDirection: () => this.typeaheadDirection,
      getOwnServer: () => this.ownServer,
      onSelect: ({ handle }, { start, end }) => {
        // With "hi.@an" the mention starts at 3 and "hi." ends in a full stop, so a space goes
        // between. After "(", a space or nothing at all, none is added.
        const gap = NO_MENTION_AFTER.test(this.text.slice(0, start)) ? " " : "";
        this.#replace(start, end, `${gap}@${handle} `, "insertText");
      },
    });
    editable.addEventListener("beforeinput", (event) => this.#onBeforeInput(event));
    editable.addEventListener("input", (event) => {
      // The browser's event would bubble up to this element, whose listeners expect only the
      // custom event of the same name.
      event.stopPropagation();
      this.#handleInput((event instanceof InputEvent && event.inputType) || null);
    });
    editable.addEventListener("compositionstart", () => {
      this.isComposing = true;
      // Composed text counts as typing in the history and could otherwise join the step before it.
      this.#history.endStep();
    });
    editable.addEventListener("compositionend", () => {
      this.isComposing = false;
      // Makes up for the painting left out during composition. If the text is the same as at the
      // last input, the history ignores this call.
      this.#handleInput(null);
    });
    editable.addEventListener("keydown", (event) => this.#handleKeydown(event));
    editable.addEventListener("paste", (event) => this.#onPaste(event));
    editable.addEventListener("blur", () => this.#typeahead?.reset());
  }

  #onBeforeInput(event: InputEvent): void {
    const { inputType } = event;
    if (inputType === "historyUndo" || inputType === "historyRedo") {
      event.preventDefault();
      this.#moveInHistory(inputType);
    } else if (inputType.startsWith("format")) {
      event.preventDefault();
    } else {
      this.#cursorBeforeInput = this.getCursor() ?? 0;
    }
  }

  #handleInput(inputType: string | null): void {
    if (!this.#editable) return;
    // The field still holds the text from before the browser's edit, so this has to come before
    // the assignment below.
    const before = { text: this.text, cursor: this.#cursorBeforeInput };
    const after = { text: getContentEditableText(this.#editable), cursor: getCursorPosition(this.#editable) };
    this.#history.record(before, after, inputType);
    this.text = after.text;
    this.facets = getUnresolvedFacetsFromText(after.text);
    // Rewriting the content would break off the word that an input method is composing.
    if (!this.isComposing) this.#paint();
    this.#render();
    this.#updateMentionSuggestions();
    this.#emitInput(inputType);
  }

  #handleKeydown(event: KeyboardEvent): void {
    // Keys pressed while composing belong to the input method: an Enter that confirms a word must
    // not choose an account.
    if (event.defaultPrevented || isComposingKey(event)) return;
    const inputType = getHistoryInputType(event);
    if (inputType) {
      event.preventDefault();
      this.#moveInHistory(inputType);
    } else if (this.#typeahead?.handleKeydown(event)) {
      event.preventDefault();
      // A dialog around the field stays open.
      if (event.key === "Escape") event.stopPropagation();
    }
  }

  #onPaste(event: ClipboardEvent): void {
    if (event.defaultPrevented || !this.#editable) return;
    // Prevented even when no text is found, so that the browser inserts no markup or pictures of
    // its own.
    event.preventDefault();
    const text = getPastedText(event.clipboardData);
    if (!text) return;
    const { start, end } = getSelectedChars(this.#editable);
    this.#replace(start, end, text, "insertFromPaste");
    this.#updateMentionSuggestions();
  }

  #moveInHistory(inputType: "historyUndo" | "historyRedo"): void {
    const current = { text: this.text, cursor: this.getCursor() ?? 0 };
    const state = inputType === "historyUndo" ? this.#history.undo(current) : this.#history.redo(current);
    if (!state) return;
    // Goes past #replace, because recording this move as a new change would empty the list that
    // redo needs.
    this.#change(state, inputType);
    this.#updateMentionSuggestions();
  }

  /** A change made by the client on behalf of the user, who can undo it. */
  #replace(start: number, end: number, inserted: string, inputType: string | null): void {
    const text = inserted.replaceAll(/\r\n?/g, "\n");
    // A negative offset would make slice count from the end. In "abcd", replacing 2 to 9 with "X"
    // becomes 2 to 4 and gives "abX" with the caret at 3.
    const [from, to] = [this.#clamp(start), this.#clamp(end)];
    const after = {
      text: `${this.text.slice(0, from)}${text}${this.text.slice(to)}`,
      cursor: from + text.length,
    };
    // Ended on both sides, so the replacement joins neither the typing before it nor the typing
    // after it, and one undo takes back just this.
    this.#history.endStep();
    this.#history.record({ text: this.text, cursor: to }, after, inputType);
    this.#history.endStep();
    this.#change(after, inputType);
  }

  #change({ text, cursor }: { text: string; cursor?: TextState["cursor"] }, inputType: string | null): void {
    this.text = text;
    this.facets = getUnresolvedFacetsFromText(text);
    this.isComposing = false;
    this.#paint();
    this.#render();
    if (cursor !== undefined) {
      // Follows the painting, since the offset is looked up in the painted nodes. It focuses
      // without scrolling, hence the next line.
      this.setCursor(cursor);
      document.getSelection()?.focusNode?.parentElement?.scrollIntoView({ block: "nearest" });
    }
    this.#emitInput(inputType);
  }

  #paint(): void {
    if (this.#editable) paintFacets(this.#editable, this.text, this.facets);
  }

  #updateMentionSuggestions(): void {
    // Not awaited: the list drops an answer whose query is no longer the pending one.
    void this.#typeahead?.updateMentionSuggestions(this.text, this.getCursor() ?? 0);
  }

  #clamp(position: number): number {
    return Math.max(0, Math.min(position, this.text.length));
  }

  #emitInput(inputType: string | null): void {
    const detail: RichTextInputDetail = { text: this.text, facets: this.facets, inputType };
    // Doesn't bubble, so listeners have to be on this element itself.
    this.dispatchEvent(new CustomEvent("input", { detail }));
  }

  /**
   * The editable block's own content is painted apart from this. How it treats spaces belongs to what is written, which
   * can't wait for the style sheets.
   */
  #render(): void {
    const { disabled, placeholder } = this;
    render(
      html`<div
          class="rich-text-input-editable"
          style="white-space: pre-wrap"
          lang=""
          role="textbox"
          aria-multiline="true"
          aria-autocomplete="list"
          aria-label=${placeholder || "Text"}
          aria-disabled=${String(disabled)}
          contenteditable=${disabled ? "false" : "true"}
          ?autofocus=${this.hasAttribute("autofocus")}
        ></div>
        <div class="rich-text-input-placeholder" aria-hidden="true" ?hidden=${this.text !== ""}>${placeholder}</div>`,
      this,
    );
  }
}
RichTextInput.register();

/** Keyboards of other scripts have no "z": there the browser's own shortcuts go by the place of the key. */
const getLatinLetter = ({ key, code }: KeyboardEvent): string =>
  (/^[\p{ASCII}\p{Script=Latin}]/u.test(key) ? key : code.replace(/^Key/, "")).toLowerCase();

function getHistoryInputType(event: KeyboardEvent): "historyUndo" | "historyRedo" | null {
  const { ctrlKey, metaKey, altKey, shiftKey } = event;
  // Exactly one of Ctrl and Meta must be held; equal values mean none or both. Alt is ruled out
  // because AltGr can be reported as Ctrl with Alt.
  if (altKey || ctrlKey === metaKey) return null;
  const letter = getLatinLetter(event);
  // A Cyrillic "я" with the code "KeyZ" counts as "z", while a Latin "z" counts wherever its key
  // lies.
  if (letter === "z") return shiftKey ? "historyRedo" : "historyUndo";
  // Meta with "y" isn't taken and stays with the browser.
  return letter === "y" && ctrlKey ? "historyRedo" : null;
}
