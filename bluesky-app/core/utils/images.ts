import { loadUntilBack } from "./waiting/untilBack.ts";

interface Load {
  image: HTMLImageElement;
  fail: (error: Error) => void;
  operation: Promise<void>;
}

/** Loads images ahead of their showing and remembers how each load ended. */
export class ImageLoader {
  readonly #loaded = new Set<string>();
  readonly #failed = new Set<string>();
  readonly #loads = new Map<string, Load>();

  isLoaded(src: string): boolean {
    return this.#loaded.has(src);
  }

  hasFailed(src: string): boolean {
    return this.#failed.has(src);
  }

  load(src: string): Promise<void> {
    if (this.#loaded.has(src)) return Promise.resolve();
    if (this.#failed.has(src)) return Promise.reject(new Error(`Image previously failed to load: ${src}`));
    const running = this.#loads.get(src);
    if (running) return running.operation;
    const image = new Image();
    let fail: (error: Error) => void = () => {};
    const operation = new Promise<void>((resolve, reject) => {
      fail = reject;
      image.onload = () => {
        this.#loaded.add(src);
        this.#loads.delete(src);
        resolve();
      };
      image.onerror = () => {
        this.#failed.add(src);
        this.#loads.delete(src);
        reject(new Error(`Image failed to load: ${src}`));
      };
    });
    this.#loads.set(src, { image, fail, operation });
    image.src = src;
    return operation;
  }

  abort(): void {
    for (const { image, fail } of this.#loads.values()) {
      image.onload = null;
      image.onerror = null;
      fail(new Error("Image load aborted"));
    }
    this.#loads.clear();
  }
}

export function readFileAsDataUrl(file: Blob): Promise<string> {
  const read = () =>
    new Promise<string>((resolve, reject) => {
      const reader = new FileReader();
      reader.onload = () => resolve(String(reader.result));
      reader.onerror = () => reject(reader.error);
      reader.readAsDataURL(file);
    });
  return loadUntilBack(read);
}

/** What images show in the place of a picture that could not be loaded. */
const standIns = new WeakMap<HTMLImageElement, { lostSrc: string; src: string; isDrawn: boolean }>();

/** For an image's "error" event: puts a drawn picture in its place. */
export function showStandIn({ target }: Event, address: string): void {
  if (!(target instanceof HTMLImageElement) || target.src.endsWith(address)) return;
  const { src } = target;
  const earlier = standIns.get(target);
  // The network's reference server knows no small pictures of people.
  const large = src.replace("/img/avatar_thumbnail/", "/img/avatar/");
  const isDrawn = large === src;
  target.src = isDrawn ? address : large;
  standIns.set(target, { lostSrc: earlier?.src === src ? earlier.lostSrc : src, src: target.src, isDrawn });
}

/** The address of a picture that could not be loaded, unless its element shows another one by now. */
export function getLostAddress(image: HTMLImageElement): string | null {
  const standIn = standIns.get(image);
  if (standIn?.isDrawn && standIn.src === image.src) return standIn.lostSrc;
  return image.complete && image.naturalWidth === 0 ? image.src : null;
}
