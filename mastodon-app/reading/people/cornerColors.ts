/**
 * Reads a drawn picture's four corners and gives each as an rgba() string. getCornerColors draws
 * the image onto a canvas of the same size, averages a square of BLOCK pixels in each corner, and
 * lets luminanceAlpha derive the opacity from how bright that average is. The results come in the
 * order top left, top right, bottom left, bottom right.
 */
const BLOCK = 10;

/** Dark corners shine through little, light ones wholly. */
export function luminanceAlpha(red: number, green: number, blue: number): [number, number, number, number] {
  // Green weighs most and blue least, so pure blue (0, 0, 255) gives about 18 and gets 0.1, while
  // pure green gives about 182 and gets about 0.72.
  const luminance = 0.2126 * red + 0.7152 * green + 0.0722 * blue;
  const alpha = luminance >= 220 ? 1 : luminance <= 50 ? 0.1 : Math.min(1, luminance / 255);
  return [red, green, blue, alpha];
}

type Context = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

function createContext(width: number, height: number): Context | null {
  const options: CanvasRenderingContext2DSettings = { willReadFrequently: true };
  if (globalThis.OffscreenCanvas) return new OffscreenCanvas(width, height).getContext("2d", options);
  const canvas = document.createElement("canvas");
  Object.assign(canvas, { width, height });
  return canvas.getContext("2d", options);
}

function average({ data }: ImageData): [number, number, number] {
  const sums: [number, number, number] = [0, 0, 0];
  // Each pixel takes four bytes; the fourth, its opacity, is left out of the average.
  for (let index = 0; index < data.length; index += 4) {
    sums[0] += data[index] ?? 0;
    sums[1] += data[index + 1] ?? 0;
    sums[2] += data[index + 2] ?? 0;
  }
  const count = data.length / 4;
  return [sums[0] / count, sums[1] / count, sums[2] / count];
}

/** The colours in the four corners of a picture that is drawn on the page. Throws for one that can't be read. */
export function getCornerColors(image: HTMLImageElement): string[] {
  const { width, height } = image;
  const context = createContext(width, height);
  if (!context) throw new Error("No canvas");
  context.imageSmoothingEnabled = false;
  context.drawImage(image, 0, 0, width, height);
  const [right, bottom] = [width - BLOCK, height - BLOCK];
  const corners = [
    [0, 0],
    [right, 0],
    [0, bottom],
    [right, bottom],
  ] as const;
  // getImageData throws when the picture came from another origin without permission, so callers
  // must be ready for that.
  return corners.map(([x, y]) => {
    const color = luminanceAlpha(...average(context.getImageData(x, y, BLOCK, BLOCK)));
    return `rgba(${color.join(", ")})`;
  });
}
