/** Whether the picture at an address has see-through parts; the circle behind it then stays away. */
const alphaByAddress = new Map<string, boolean>();

const MAX_SIDE = 64;
const IDLE_TIMEOUT_MS = 500;

const getDrawing = createDrawing();

/** One small canvas serves all pictures, one after the other. */
function createDrawing() {
  let context: OffscreenCanvasRenderingContext2D | CanvasRenderingContext2D | null | undefined;
  return () => {
    if (context === undefined) {
      context =
        "OffscreenCanvas" in window
          ? new OffscreenCanvas(1, 1).getContext("2d", { willReadFrequently: true })
          : document.createElement("canvas").getContext("2d", { willReadFrequently: true });
    }
    return context;
  };
}

export function isPlaceholder(address: string): boolean {
  return address.endsWith("missing.png");
}

export function getKnownAlpha(address: string): boolean | undefined {
  return alphaByAddress.get(address);
}

function hasAlpha(image: HTMLImageElement): boolean {
  const context = getDrawing();
  if (!context) return false;
  const { naturalWidth, naturalHeight } = image;
  const scale = Math.min(1, MAX_SIDE / Math.max(naturalWidth, naturalHeight));
  const width = Math.max(1, Math.round(naturalWidth * scale));
  const height = Math.max(1, Math.round(naturalHeight * scale));
  const { canvas } = context;
  if (canvas.width !== width || canvas.height !== height) {
    canvas.width = width;
    canvas.height = height;
  }
  context.imageSmoothingEnabled = false;
  // The picture before would show through this one.
  context.clearRect(0, 0, width, height);
  context.drawImage(image, 0, 0, width, height);
  const { data } = context.getImageData(0, 0, width, height);
  let left = (width * height) / 10;
  for (let position = 3; position < data.length && left >= 0; position += 4) {
    if ((data[position] ?? 255) <= 128) left--;
  }
  return left < 0;
}

function whenIdle(work: () => void): void {
  if ("requestIdleCallback" in window) requestIdleCallback(work, { timeout: IDLE_TIMEOUT_MS });
  else setTimeout(work, 1);
}

/** Looks at a loaded picture once a page, when there is time. Answers nothing when the image shows another one by then. */
export function sampleAlpha(image: HTMLImageElement, address: string): Promise<boolean | undefined> {
  return new Promise((resolve) => {
    whenIdle(async () => {
      const isStillShown = () => image.getAttribute("src") === address;
      if (!isStillShown()) return resolve(undefined);
      await image.decode().catch(() => undefined);
      if (!isStillShown() || !image.complete || !image.naturalWidth) return resolve(undefined);
      try {
        alphaByAddress.set(address, hasAlpha(image));
      } catch {
        // A server that allows no reading of its pictures
        alphaByAddress.set(address, false);
      }
      resolve(alphaByAddress.get(address));
    });
  });
}
