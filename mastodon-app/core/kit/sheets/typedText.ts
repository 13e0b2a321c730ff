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

/** Remembers in which fields somebody has typed, so that their text isn't thrown away by a slip. */
export class TypedText {
  readonly #fields = new Set<HTMLElement>();

  noteInput = ({ target }: Event): void => {
    if (isTextField(target)) this.#fields.add(target);
  };

  isPresent(): boolean {
    return [...this.#fields].some((field) => field.isConnected && getText(field).trim() !== "");
  }
}
