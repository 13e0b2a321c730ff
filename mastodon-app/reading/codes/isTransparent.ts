const CLEAR_ALPHA = 128;

/** One canvas for all pictures that are read. */
const canvas = globalThis.OffscreenCanvas
  ? new OffscreenCanvas(1, 1)
  : Object.assign(document.createElement("canvas"), { width: 1, height: 1 });
const settings: CanvasRenderingContext2DSettings = { willReadFrequently: true };
const context = canvas.getContext("2d", settings) as
  | CanvasRenderingContext2D
  | OffscreenCanvasRenderingContext2D
  | null;
if (context) context.imageSmoothingEnabled = false;

/** Whether more than a tenth of a loaded picture lets the background through. A picture that can't be read counts as solid. */
export function isTransparent(image: HTMLImageElement): boolean {
  try {
    if (!context) return false;
    const { naturalWidth: width, naturalHeight: height } = image;
    Object.assign(canvas, { width, height });
    context.drawImage(image, 0, 0);
    const { data } = context.getImageData(0, 0, width, height);
    const limit = (width * height) / 10;
    let count = 0;
    for (let index = 3; index < data.length; index += 4) {
      if ((data[index] ?? 255) <= CLEAR_ALPHA && ++count > limit) return true;
    }
    return false;
  } catch {
    return false;
  }
}
