/** One emoji of each version; where it is made of several, also its first part. */
const SAMPLES: [version: number, char: string, part?: string][] = [
  [12, "🥱"],
  [13, "🥲"],
  [13.1, "😮‍💨", "😮"],
  [14, "🫠"],
  [15, "\u{1FAE8}"],
  [15.1, "🙂‍↔️", "🙂"],
  [16, "\u{1FAE9}"],
  [17, "\u{1FAEA}"],
];
const SIZE = 16;

/** Tells apart pictures from boxes and from letters, which take the colour of the text, and one picture from two in a row. */
function createDrawingTest(): ((char: string, part?: string) => boolean) | undefined {
  const canvas = document.createElement("canvas");
  canvas.width = canvas.height = SIZE;
  const context = canvas.getContext("2d", { willReadFrequently: true });
  if (!context) return undefined;
  context.font = `${SIZE - 4}px sans-serif`;
  context.textBaseline = "top";
  const draw = (char: string, colour: string) => {
    context.clearRect(0, 0, SIZE, SIZE);
    context.fillStyle = colour;
    context.fillText(char, 0, 0);
    return context.getImageData(0, 0, SIZE, SIZE).data.join();
  };
  return (char, part = char) =>
    draw(char, "#f00") === draw(char, "#00f") &&
    context.measureText(char).width < context.measureText(part).width * 1.5;
}

/** The newest version of which this device draws all emoji. One that draws none in colour may draw them in its own way. */
export function findNewestDrawn(isDrawn = createDrawingTest()): number {
  if (!isDrawn?.("😀")) return Number.POSITIVE_INFINITY;
  const missing = SAMPLES.findIndex(([, char, part]) => !isDrawn(char, part));
  if (missing === -1) return Number.POSITIVE_INFINITY;
  return SAMPLES[missing - 1]?.[0] ?? 11;
}
