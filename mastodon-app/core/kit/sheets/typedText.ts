import { createContext } from "preact";

const TEXT_INPUTS = new Set(["text", "email", "url", "tel", "password", "number"]);

/** Search fields hold nothing that would be missed. */
function isTextField(target: EventTarget | null): target is HTMLElement {
  if (target instanceof HTMLInputElement) return TEXT_INPUTS.has(target.type) && target.role !== "searchbox";
  return target instanceof HTMLTextAreaElement || (target instanceof HTMLElement && target.isContentEditable);
}

function getText(field: HTMLElement): string {
  return field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement
    ? field.value
    : (field.textContent ?? "");
}

/**
 * Remembers in which fields of a sheet somebody has typed, and of the sheets drawn in it, which go with it: their text isn't
 * thrown away by a slip.
 */
export class TypedText {
  readonly #fields = new Set<HTMLElement>();
  readonly #outer: TypedText | undefined;

  constructor(outer?: TypedText) {
    this.#outer = outer;
  }

  noteInput = (event: Event): void => {
    if (isTextField(event.target)) this.#fields.add(event.target);
    this.#outer?.noteInput(event);
  };

  isPresent(): boolean {
    return [...this.#fields].some((field) => field.isConnected && getText(field).trim() !== "");
  }
}

/** What has been typed in the sheet around a component */
export const TypedTextContext = createContext<TypedText | undefined>(undefined);
