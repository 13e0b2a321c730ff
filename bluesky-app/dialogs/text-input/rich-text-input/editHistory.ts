export interface TextState {
  text: string;
  cursor: number;
}

const MAX_STEPS = 200;
const TYPING = /^(insertText|insertCompositionText|insertReplacementText)$/;

/**
 * What undo and redo go through. The browser keeps no usable record of a text whose facets are painted, since
 * painting replaces the nodes that its record is about.
 */
export class EditHistory {
  #undoable: TextState[] = [];
  #redoable: TextState[] = [];
  #latest: { kind: string; after: TextState } | null = null;

  /** Typing that goes on from the last change belongs to the same step, up to the next word. */
  record(before: TextState, after: TextState, inputType: string | null): void {
    if (before.text === after.text) return;
    const kind = TYPING.test(inputType ?? "") ? "type" : inputType?.startsWith("delete") ? "delete" : "";
    const isContinued =
      kind !== "" &&
      this.#latest?.kind === kind &&
      this.#latest.after.text === before.text &&
      this.#latest.after.cursor === before.cursor &&
      !(kind === "type" && /\s\S$/u.test(after.text.slice(0, after.cursor)));
    if (!isContinued) {
      this.#undoable.push(before);
      if (this.#undoable.length > MAX_STEPS) this.#undoable.shift();
    }
    this.#redoable = [];
    this.#latest = { kind, after };
  }

  /** The next change begins a step of its own. */
  endStep(): void {
    this.#latest = null;
  }

  undo(current: TextState): TextState | null {
    return this.#move(this.#undoable, this.#redoable, current);
  }

  redo(current: TextState): TextState | null {
    return this.#move(this.#redoable, this.#undoable, current);
  }

  clear(): void {
    this.#undoable = [];
    this.#redoable = [];
    this.#latest = null;
  }

  #move(from: TextState[], to: TextState[], current: TextState): TextState | null {
    const state = from.pop();
    if (!state) return null;
    to.push(current);
    this.#latest = null;
    return state;
  }
}
