/*
 * Turns a data URL into a JPEG blob that keeps to a byte limit. It draws the image on a canvas and
 * searches by bisection for the highest quality that fits, going to a smaller picture when just
 * poor qualities are left. The methods are public steps of `compressImage`, which tests override
 * or call singly.
 */
import { wait } from "../../core/utils.ts";

const MAX_IMAGE_DIMENSION = 4000;
export const MAX_IMAGE_SIZE = 2_000_000;
/** No quality from here down is worth looking at: a smaller picture is. */
const UNUSABLE_QUALITY = 13;
/**
 * The sides tried are at most 4000, 3200, 2560 and 2048; the fourth shrink ends the loop before
 * its own size is drawn.
 */
const MAX_SHRINKS = 4;
const SHRINK_FACTOR = 0.8;

export interface CompressedImage {
  blob: Blob;
  width: number;
  height: number;
}
interface Size {
  width: number;
  height: number;
}

/** Encodes images as JPEG, in the best quality and size that the server accepts. */
export class ImageCompressor {
  async compressImage(dataUrl: string, maxBytes = MAX_IMAGE_SIZE): Promise<CompressedImage> {
    const img = await this.loadImageFromDataUrl(dataUrl);
    let maxDimension = MAX_IMAGE_DIMENSION;
    let shrinks = 0;
    // `low` is the best quality known to fit and `high` the lowest known not to. Starting at 101
    // keeps 100 within reach, since the loop stops when the two are neighbours.
    let low = 0;
    let high = 101;
    let canvas: HTMLCanvasElement | null = null;
    let best: (Size & { dataUrl: string }) | null = null;

    while (high - low > 1 && shrinks < MAX_SHRINKS) {
      const quality = Math.round((low + high) / 2);
      // Guesses get down here only after 51 and 26 have both failed, so `best` is still null and
      // the search starts afresh on a smaller picture.
      if (quality <= UNUSABLE_QUALITY) {
        low = 0;
        high = 101;
        shrinks++;
        maxDimension = Math.floor(maxDimension * SHRINK_FACTOR);
        continue;
      }
      const { width, height } = this.constrainImageSize({
        width: img.width,
        height: img.height,
        maxWidth: maxDimension,
        maxHeight: maxDimension,
      });
      // The canvas is kept while just the quality changes, and emptied before another takes its
      // place.
      if (canvas?.width !== width || canvas.height !== height) {
        releaseCanvas(canvas);
        canvas = this.renderImageToCanvas({ img, width, height });
      }
      const encoded = canvas.toDataURL("image/jpeg", quality / 100);
      const size = this.estimateDataUrlSize(encoded);
      // A canvas too large for the device gives an address without content.
      if (size === 0) break;
      if (size <= maxBytes) {
        best = { dataUrl: encoded, width, height };
        low = quality;
      } else {
        high = quality;
      }
      // Encoding blocks the page: in between, it answers taps.
      await wait(0);
    }

    releaseCanvas(canvas);
    if (!best) throw new Error("Unable to compress image");
    return { blob: this.dataUrlToBlob(best.dataUrl), width: best.width, height: best.height };
  }

  async loadImageFromDataUrl(dataUrl: string): Promise<HTMLImageElement> {
    const img = new Image();
    img.src = dataUrl;
    // Rejects when the data is no readable image, which makes `compressImage` reject too.
    await img.decode();
    return img;
  }

  constrainImageSize({
    width,
    height,
    maxWidth,
    maxHeight,
  }: Size & { maxWidth: number; maxHeight: number }): Size {
    if (width <= maxWidth && height <= maxHeight) return { width, height };
    // The tighter side decides: 6000x3000 within 4000 gives 2/3 and thus 4000x2000. Images that
    // fit are not enlarged.
    const ratio = Math.min(maxWidth / width, maxHeight / height);
    return { width: Math.round(width * ratio), height: Math.round(height * ratio) };
  }

  /**
   * Padding is counted as content, so the result can be up to two bytes too high and errs towards
   * the limit.
   */
  estimateDataUrlSize(dataUrl: string): number {
    return Math.round((getPayload(dataUrl).length * 3) / 4);
  }

  /** JPEG knows no transparency: what shows through is white. */
  renderImageToCanvas({ img, width, height }: Size & { img: HTMLImageElement }): HTMLCanvasElement {
    const canvas = document.createElement("canvas");
    canvas.width = width;
    canvas.height = height;
    const context = canvas.getContext("2d");
    if (!context) throw new Error("Unable to compress image");
    context.fillStyle = "#ffffff";
    // The white has to be laid down before the image, or it would cover it.
    context.fillRect(0, 0, width, height);
    context.imageSmoothingEnabled = true;
    context.imageSmoothingQuality = "high";
    context.drawImage(img, 0, 0, width, height);
    return canvas;
  }

  dataUrlToBlob(dataUrl: string): Blob {
    const [, type = ""] = /^data:([^;,]*)/.exec(dataUrl) ?? [];
    // `atob` gives one character per byte, so each character code is the byte itself.
    const bytes = Uint8Array.from(atob(getPayload(dataUrl)), (character) => character.charCodeAt(0));
    return new Blob([bytes], { type });
  }
}

const getPayload = (dataUrl: string) => dataUrl.slice(dataUrl.indexOf(",") + 1);

/** Phones give canvases little memory, and take it back late unless they are emptied. */
function releaseCanvas(canvas: HTMLCanvasElement | null): void {
  if (!canvas) return;
  canvas.width = 0;
  canvas.height = 0;
}
