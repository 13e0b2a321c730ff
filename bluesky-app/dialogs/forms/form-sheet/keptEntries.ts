import {
  dropUnsentFile,
  keepUnsent,
  keepUnsentFile,
  readUnsent,
  readUnsentFile,
} from "../../../core/utils.ts";
import type { FormPicture } from "./formPicture.ts";

/** Without a path when the device has no room for the new picture. */
interface KeptPicture {
  isRemoved: boolean;
  path?: string;
}

interface Form {
  kind: string;
  /** Tells apart what forms of one kind are about. */
  getSubject: () => string;
  isOpen: () => boolean;
}

/** What of a form outlives its page: texts and pictures that were entered and not saved yet. */
export class KeptEntries {
  readonly #form: Form;
  /** What the fields held before anything was typed, by id */
  readonly #startTexts = new Map<string, string>();

  constructor(form: Form) {
    this.#form = form;
  }

  #getName(id: string): `field/${string}` {
    return `field/${id}/${this.#form.getSubject()}`;
  }

  #getPictureName({ name }: FormPicture): `field/${string}` {
    return this.#getName(`${this.#form.kind}-${name}`);
  }

  /** A field as it was is nobody's change, and another device may write it before the form is opened next. */
  keepText(id: string, text: string): void {
    keepUnsent(this.#getName(id), text === this.#startTexts.get(id) ? null : text);
  }

  forgetText(id: string): void {
    keepUnsent(this.#getName(id), null);
  }

  /** Types what was typed when a phone ended the page. False when there is nothing of that. */
  takeBackText(field: HTMLInputElement, { hasNewest }: { hasNewest: boolean }): boolean {
    const { id, value } = field;
    this.#startTexts.set(id, value);
    const kept = readUnsent<string>(this.#getName(id));
    // It was saved after all, and must not come back over what another device writes later.
    if (kept === value && hasNewest) this.forgetText(id);
    if (kept === null || kept === value) return false;
    field.value = kept;
    field.dispatchEvent(new InputEvent("input"));
    return true;
  }

  async keepPicture(picture: FormPicture): Promise<void> {
    const { framed, isRemoved } = picture;
    const name = this.#getPictureName(picture);
    this.forgetPicture(picture);
    keepUnsent(name, { isRemoved });
    if (!framed) return;
    try {
      const path = await keepUnsentFile(framed);
      if (this.#form.isOpen() && picture.framed === framed) keepUnsent(name, { isRemoved, path });
      else await dropUnsentFile(path);
    } catch (error) {
      console.warn("The picture could not be kept for the next page", error);
    }
  }

  forgetPicture(picture: FormPicture): void {
    const name = this.#getPictureName(picture);
    const { path } = readUnsent<KeptPicture>(name) ?? {};
    if (path) void dropUnsentFile(path);
    keepUnsent(name, null);
  }

  /** Null when nothing was chosen, or something else is by now. */
  async takeBackPicture(picture: FormPicture): Promise<"back" | "lost" | null> {
    const kept = readUnsent<KeptPicture>(this.#getPictureName(picture));
    if (!kept) return null;
    const { isRemoved, path } = kept;
    const framed = path && (await readUnsentFile<string>(path).catch(() => null));
    if (!this.#form.isOpen() || picture.hasChanged) return null;
    picture.isRemoved = isRemoved;
    picture.framed = framed || null;
    return picture.hasChanged ? "back" : "lost";
  }
}
