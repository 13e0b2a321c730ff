/*
 * Checks which name a picture is saved under and which way saving takes: the share sheet, a file,
 * or a plain link for the browser. Navigator, fetch and the link's click are replaced, so nothing
 * is really shared or downloaded.
 */
import { afterEach, expect, test, vi } from "vitest";
import { imageFilename, type SaveAs, saveImage, shareImage } from "./saveImage.ts";

afterEach(() => {
  vi.restoreAllMocks();
  // Restoring mocks doesn't bring back stubbed globals.
  vi.unstubAllGlobals();
});

// An ending in the path wins over the type, and the query doesn't count. A broken escape or an
// address without a host gives no segment, so "image" stands in.
test.for<[url: string, type: string, name: string]>([
  ["https://media.example/photo", "image/webp", "photo.webp"],
  ["https://media.example/photo.JPG?size=2", "image/webp", "photo.JPG"],
  ["https://media.example/a%20b.png", "", "a b.png"],
  ["https://media.example/", "text/html", "image"],
  ["https://media.example/%E0%A4%A", "image/png", "image.png"],
  ["https://", "IMAGE/PNG", "image.png"],
])("%s of type %j is saved as %s", ([url, type, name]) => {
  expect(imageFilename(url, type)).toBe(name);
});

const URL_OF_PICTURE = "https://media.example/photo.png";
const blob = new Blob(["x"], { type: "image/png" });
const image = { blob, filename: "photo.png", file: new File([blob], "photo.png") };

// Only a refusal falls back to saving; someone who calls the sheet off wants no file either.
test.for<[outcome: string, error: Error | undefined, isSaved: boolean]>([
  ["shared", undefined, false],
  ["called off", new DOMException("", "AbortError"), false],
  ["refused", new DOMException("", "NotAllowedError"), true],
])("on a phone a picture that is %s", async ([, error, isSaved]) => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const share = vi.fn(async () => {
    if (error) throw error;
  });
  // Without canShare on this object, the check before sharing is skipped and share itself decides.
  vi.stubGlobal("navigator", Object.assign(Object.create(null), { userAgent: "Android", share }));
  const saveAs = vi.fn<SaveAs>();
  await shareImage(URL_OF_PICTURE, image, saveAs);
  expect(share).toHaveBeenCalledWith({ files: [image.file] });
  expect(saveAs).toHaveBeenCalledTimes(isSaved ? 1 : 0);
});

test("a picture whose server lets nobody read it is left to the browser", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.stubGlobal("fetch", vi.fn().mockRejectedValue(new TypeError("Failed to fetch")));
  const links: string[] = [];
  vi.spyOn(HTMLAnchorElement.prototype, "click").mockImplementation(function (this: HTMLAnchorElement) {
    // Records what the link carries at the press, as it is removed right after.
    links.push(`${this.href} ${this.download} ${this.rel}`);
  });
  const saveAs = vi.fn<SaveAs>();
  await saveImage(URL_OF_PICTURE, undefined, saveAs);
  expect(links).toEqual([`${URL_OF_PICTURE} photo.png noopener noreferrer`]);
  expect(saveAs).not.toHaveBeenCalled();
});
