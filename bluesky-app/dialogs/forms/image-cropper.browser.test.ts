/*
 * Runs the picture cropper in a real browser and checks which pixels it cuts out. The drawn test
 * pictures hold their own coordinates in the colour of each pixel, so a cut can be read back as a
 * place in the source. A test builds a cropper with setUp, moves the picture by real mouse, touch
 * or key input or by the slider, and compares the cut with places worked out by hand. Toasts are
 * replaced by a mock whose calls are cleared after each test.
 */
import "../../styles/base.css";
import "../../styles/form-dialog.css";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { cdp, page, userEvent } from "vitest/browser";
import { ImageCropper } from "./image-cropper.ts";

/**
 * The mock factory is lifted above the imports, so the function it hands out must be lifted too; a
 * plain constant would not be set yet.
 */
const showToast = vi.hoisted(() => vi.fn());
vi.mock("../../core/page/toasts.ts", () => ({ showToast }));

/** The canvas is 400 by 240, so that a square window has 200 pixels a side and one of ratio 3 has 360 by 120. */
const WIDTH = 400;

/** The browser's own protocol sends real input; its kit types it only where the kit is installed. */
const devTools = () =>
  cdp() as unknown as { send(method: string, parameters: Record<string, unknown>): Promise<void> };

/**
 * Blue holds the high bits of both coordinates, x in the lower four and y in the upper four, so
 * places up to 4095 stay distinct. For x = 649, y = 499 the colour is [137, 243, 18], as 649 = 2 *
 * 256 + 137 and 499 = 256 + 243.
 */
type Colour = [red: number, green: number, blue: number];

/** Every pixel tells where it stands. */
const colourAt = (x: number, y: number): Colour => [x & 255, y & 255, (x >> 8) | ((y >> 8) << 4)];

function drawMap(width: number, height: number): string {
  const canvas = document.createElement("canvas");
  canvas.width = width;
  canvas.height = height;
  const pixels = new ImageData(width, height);
  for (let y = 0; y < height; y++) {
    // Alpha stays at 255, since partial transparency could change the colours on their way through
    // a canvas and with them the coordinates.
    for (let x = 0; x < width; x++) pixels.data.set([...colourAt(x, y), 255], 4 * (y * width + x));
  }
  canvas.getContext("2d")?.putImageData(pixels, 0, 0);
  return canvas.toDataURL("image/png");
}

/**
 * Decodes the PNG again instead of looking into the cropper, so the tests see what a caller would
 * get.
 */
async function readPixels(dataUrl: string | null): Promise<{
  width: number;
  height: number;
  at: (x: number, y: number) => Colour;
}> {
  // Null fails here already; the empty string below only satisfies the type.
  expect(dataUrl).toMatch(/^data:image\/png;base64,/);
  const image = new Image();
  image.src = dataUrl ?? "";
  await image.decode();
  const { naturalWidth: width, naturalHeight: height } = image;
  const context = new OffscreenCanvas(width, height).getContext("2d");
  if (!context) throw new Error("No canvas here");
  context.drawImage(image, 0, 0);
  const { data } = context.getImageData(0, 0, width, height);
  const at = (x: number, y: number): Colour => {
    // The view runs on to the end of the data, but only the first three bytes are taken. Alpha is
    // left out.
    const [red = 0, green = 0, blue = 0] = data.subarray(4 * (y * width + x));
    return [red, green, blue];
  };
  return { width, height, at };
}

/** The part of the map that was cut out, by what its corners say. */
async function readCut(cropper: ImageCropper) {
  const { width, height, at } = await readPixels(cropper.cropImage());
  // Undoes colourAt: [137, 243, 18] gives 137 + 256 * 2 = 649 and 243 + 256 * 1 = 499.
  const place = ([red, green, blue]: Colour) => [red + 256 * (blue & 15), green + 256 * (blue >> 4)];
  return { size: [width, height], from: place(at(0, 0)), to: place(at(width - 1, height - 1)) };
}

/**
 * Pass null as the picture to get a cropper that has loaded nothing yet.
 */
async function setUp(
  attributes: Record<string, string | undefined>,
  picture: string | null,
): Promise<ImageCropper> {
  const cropper = new ImageCropper();
  // Only the width is set here; the height of the canvas comes from the style sheets, and the
  // numbers in the tests rest on both.
  cropper.style.width = `${WIDTH}px`;
  for (const [name, value] of Object.entries(attributes)) if (value) cropper.setAttribute(name, value);
  // It must be in the page before the picture loads, because the first scale is worked out from
  // the measured size of the canvas.
  document.body.append(cropper);
  if (picture) await cropper.loadImage(picture);
  return cropper;
}
const canvasOf = (cropper: ImageCropper) => cropper.querySelector("canvas") as HTMLCanvasElement;
const sliderOf = (cropper: ImageCropper) => cropper.querySelector("input") as HTMLInputElement;

/**
 * Setting the value from code fires no event, so the one the cropper listens for is sent by hand.
 */
function zoom(cropper: ImageCropper, value: number): void {
  sliderOf(cropper).value = String(value);
  sliderOf(cropper).dispatchEvent(new Event("input", { bubbles: true }));
}

/** Real input, from the middle of the canvas. */
async function drag(cropper: ImageCropper, deltaX: number, deltaY: number): Promise<void> {
  const { x, y, width, height } = canvasOf(cropper).getBoundingClientRect();
  // Tests may run inside a frame, while the protocol counts from the corner of the outer page, so
  // the frame's own position is added.
  const frame = window.frameElement?.getBoundingClientRect() ?? { x: 0, y: 0 };
  const start = { x: frame.x + x + width / 2, y: frame.y + y + height / 2 };
  const press = (type: string, point: { x: number; y: number }) =>
    devTools().send("Input.dispatchMouseEvent", {
      type,
      button: "left",
      buttons: type === "mouseReleased" ? 0 : 1,
      clickCount: 1,
      ...point,
    });
  const end = { x: start.x + deltaX, y: start.y + deltaY };
  await press("mousePressed", start);
  // The cropper measures each move from where the press began, so the half-way point must not add
  // to the final distance.
  await press("mouseMoved", { x: start.x + deltaX / 2, y: start.y + deltaY / 2 });
  await press("mouseMoved", end);
  await press("mouseReleased", end);
}

beforeEach(async () => {
  // Leaves room for the largest cropper used below, 700 by 500.
  await page.viewport(800, 600);
});
afterEach(() => {
  document.body.replaceChildren();
  vi.restoreAllMocks();
  // The mock is shared by the whole file, and one test expects exactly one call.
  showToast.mockClear();
});

// The first scale is the smallest that fills the window. For 1000 by 500 and a window of 200 it is
// max(0.2, 0.4) = 0.4, so 200 / 0.4 = 500 pixels are cut, starting at (1000 - 500) / 2 = 250. A
// ratio that is no number counts as 1. The 50 by 100 picture is enlarged four times on screen, yet
// comes out at its own 50 pixels.
test.each([
  {
    attributes: { "aspect-ratio": "1", shape: "circle" },
    source: [1000, 500],
    size: [500, 500],
    from: [250, 0],
  },
  { attributes: { "aspect-ratio": "abc" }, source: [1000, 500], size: [500, 500], from: [250, 0] },
  { attributes: { "aspect-ratio": "3" }, source: [900, 900], size: [900, 300], from: [0, 300] },
  { attributes: {}, source: [50, 100], size: [50, 50], from: [0, 25] },
])("the middle of a picture is cut out pixel for pixel: $attributes of $source", async (given) => {
  const [width = 0, height = 0] = given.source;
  const cropper = await setUp(given.attributes, drawMap(width, height));
  const [left = 0, top = 0] = given.from;
  const cut = await readPixels(cropper.cropImage());
  expect([cut.width, cut.height]).toEqual(given.size);
  for (const [x, y] of [
    [0, 0],
    [1, 0],
    [20, 30],
    [cut.width - 1, cut.height - 1],
  ] as const) {
    expect(cut.at(x, y)).toEqual(colourAt(left + x, top + y));
  }
});

// Moving right by 40 shifts the cut left by 40 / 0.4 = 100, from 250 to 150. The picture is
// exactly as high as the window, so the 90 downwards are clamped to 0. The second drag would reach
// an offset of 190 but stops at (400 - 200) / 2 = 100. Two arrow keys take 20 off that, which puts
// the cut at 50.
test("a drag moves the picture until its edge meets the window", async () => {
  const cropper = await setUp({}, drawMap(1000, 500));
  // 0.4 displayed pixels for one of the picture.
  await drag(cropper, 40, 90);
  expect(await readCut(cropper)).toEqual({ size: [500, 500], from: [150, 0], to: [649, 499] });
  await drag(cropper, 150, 0);
  expect(await readCut(cropper)).toMatchObject({ from: [0, 0] });
  canvasOf(cropper).focus();
  await userEvent.keyboard("{ArrowLeft}{ArrowLeft}");
  expect(await readCut(cropper)).toMatchObject({ from: [50, 0] });
});

// At scale 5 the window covers 200 / 5 = 40 pixels around the middle (500, 250). The drag of -50
// by 100 then moves the cut by 10 to the right and 20 up.
test("the slider zooms around the middle, up to five displayed pixels for one", async () => {
  const cropper = await setUp({}, drawMap(1000, 500));
  expect(sliderOf(cropper).value).toBe("0");
  zoom(cropper, 100);
  expect(await readCut(cropper)).toEqual({ size: [40, 40], from: [480, 230], to: [519, 269] });
  await drag(cropper, -50, 100);
  expect(await readCut(cropper)).toMatchObject({ from: [490, 210] });
  zoom(cropper, 0);
  expect(await readCut(cropper)).toMatchObject({ size: [500, 500] });
});

// Filling the window takes a scale of 200 / 20 = 10, beyond the largest of 5, so the slider has a
// range of 0 and the scale stays at 10.
test("a tiny picture fills the window wherever the slider stands", async () => {
  const cropper = await setUp({}, drawMap(20, 20));
  for (const value of [0, 50, 100]) {
    zoom(cropper, value);
    expect(await readCut(cropper)).toEqual({ size: [20, 20], from: [0, 0], to: [19, 19] });
  }
});

/**
 * The content starts with the attributes and must close the opening tag itself. Encoding keeps
 * quotes and brackets from breaking the URL.
 */
const svg = (content: string) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" ${content}</svg>`)}`;

// One key press moves the slider by its step of 0.1, from scale 0.1 to 0.1 + 0.001 * 4.9 = 0.1049,
// which cuts about 1907 pixels. A step of 1 would leave only about 1342.
test("a photo can be framed a little closer", async () => {
  const cropper = await setUp({}, svg('width="2000" height="2000">'));
  sliderOf(cropper).focus();
  await userEvent.keyboard("{ArrowRight}");
  const { width } = await readPixels(cropper.cropImage());
  expect(width).toBeLessThan(2000);
  expect(width).toBeGreaterThan(1800);
});

// The window covers 6000 by 2000 pixels of the source; the longer side sets the factor 2000 /
// 6000, so the height becomes 666.7, rounded to 667. The SVG draws nothing, so what shows is the
// white laid under the picture.
test("large pictures come out at 2000 pixels a side, see-through ones on white", async () => {
  const cropper = await setUp({ "aspect-ratio": "3" }, svg('width="6000" height="4000">'));
  const cut = await readPixels(cropper.cropImage());
  expect([cut.width, cut.height]).toEqual([2000, 667]);
  expect(cut.at(1000, 300)).toEqual([255, 255, 255]);
});

test("a phone that is turned shows the same part of the picture", async () => {
  const cropper = await setUp({}, drawMap(1000, 500));
  zoom(cropper, 10);
  await drag(cropper, 50, 20);
  const framed = await readCut(cropper);
  const { value } = sliderOf(cropper);
  // A lower window, then a wider and higher one.
  for (const [width, height] of [
    [600, 180],
    [700, 500],
    [WIDTH, 300],
  ]) {
    Object.assign(cropper.style, { width: `${width}px`, height: `${height}px` });
    // The resize is reported only after layout, so the test waits until the canvas has been
    // redrawn in device pixels at the new width.
    await vi.waitFor(() => expect(canvasOf(cropper).width).toBe(Number(width) * devicePixelRatio));
    expect(await readCut(cropper)).toEqual(framed);
  }
  // Compared only at the end: the slider's value depends on the smallest scale, which changes with
  // the size of the window in between.
  expect(sliderOf(cropper).value).toBe(value);
});

// Only the first finger counts. It goes from 200 to 240 in all, so the cut moves from 250 to 250 -
// 40 / 0.4 = 150; the 50 of the second finger leave no trace.
test("a second finger does not make the picture jump", async () => {
  const cropper = await setUp({}, drawMap(1000, 500));
  const { x, y } = canvasOf(cropper).getBoundingClientRect();
  const frame = window.frameElement?.getBoundingClientRect() ?? { x: 0, y: 0 };
  const touch = (type: "touchStart" | "touchMove" | "touchEnd", ...points: [id: number, x: number][]) =>
    devTools().send("Input.dispatchTouchEvent", {
      type,
      touchPoints: points.map(([id, left]) => ({ id, x: frame.x + x + left, y: frame.y + y + 100 })),
    });
  await touch("touchStart", [1, 200]);
  await touch("touchMove", [1, 220]);
  await touch("touchStart", [1, 220], [2, 300]);
  await touch("touchMove", [1, 220], [2, 350]);
  await touch("touchMove", [1, 240], [2, 350]);
  await touch("touchEnd");
  expect(await readCut(cropper)).toMatchObject({ from: [150, 0] });
});

test("of two pictures that load at once the newer one is framed, whichever ends last", async () => {
  const [older, newer] = [drawMap(300, 300), drawMap(100, 100)];
  const finish = new Map<string, () => void>();
  // Each decode stays pending until the test resolves it under the picture's URL, which lets the
  // newer one end first.
  vi.spyOn(HTMLImageElement.prototype, "decode").mockImplementation(function (this: HTMLImageElement) {
    return new Promise<void>((resolve) => finish.set(this.src, resolve));
  });
  const cropper = await setUp({}, null);
  expect(cropper.cropImage()).toBeNull();
  const loads = [cropper.loadImage(older), cropper.loadImage(newer)];
  finish.get(newer)?.();
  await loads[1];
  finish.get(older)?.();
  await loads[0];
  // The real decode must be back before the cut is read, because readPixels decodes an image too
  // and would otherwise wait for ever.
  vi.restoreAllMocks();
  expect(await readCut(cropper)).toMatchObject({ size: [100, 100] });
});

test("a picture that cannot be read says so and leaves the one before", async () => {
  // The cropper also logs the failure; this keeps it out of the test output.
  vi.spyOn(console, "error").mockReturnValue();
  const cropper = await setUp({}, drawMap(100, 100));
  cropper.setAttribute("src", "data:image/heic;base64,AAAA");
  await vi.waitFor(() =>
    expect(showToast).toHaveBeenCalledExactlyOnceWith("Could not load image", { style: "error" }),
  );
  expect(await readCut(cropper)).toMatchObject({ size: [100, 100] });
  // Called directly, loadImage hands the error to its caller; only a load started by the attribute
  // turns it into a toast.
  await expect(cropper.loadImage("data:image/heic;base64,AAAA")).rejects.toThrow();
});
