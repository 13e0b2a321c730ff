import { isMobileDevice } from "../../../services/util/device.ts";
import { toHttpUrl } from "../../../services/util/urlTests.ts";

/** A picture that is here already: a share sheet must open at the press, and can't wait for it. */
export interface PrefetchedImage {
  blob: Blob;
  file: File;
  filename: string;
}

/** Saves an address, or a file under a name. */
export type SaveAs = (source: string | Blob, name?: string) => void;

const EXTENSIONS: Record<string, string> = {
  "image/avif": "avif",
  "image/gif": "gif",
  "image/heic": "heic",
  "image/heif": "heif",
  "image/jpeg": "jpg",
  "image/png": "png",
  "image/svg+xml": "svg",
  "image/webp": "webp",
};

function readLastSegment(url: string): string {
  try {
    const segment = new URL(url, location.href).pathname.split("/").at(-1) ?? "";
    return decodeURIComponent(segment);
  } catch {
    return "";
  }
}

/** The name that a picture's address gives it, with the ending of its type when it has none. */
export function imageFilename(url: string, type = ""): string {
  const segment = readLastSegment(url);
  if (/\.[a-z\d]+$/i.test(segment)) return segment;
  const extension = EXTENSIONS[type.toLowerCase()];
  return `${segment || "image"}${extension ? `.${extension}` : ""}`;
}

export const canShareImageFiles = (): boolean => isMobileDevice() && typeof navigator.share === "function";

export async function fetchImageFile(url: string, signal?: AbortSignal): Promise<PrefetchedImage> {
  const response = await fetch(url, signal ? { signal } : {});
  if (!response.ok) throw new Error(`Failed to fetch image: ${response.status}`);
  const blob = await response.blob();
  const filename = imageFilename(url, blob.type);
  return { blob, filename, file: new File([blob], filename, { type: blob.type }) };
}

/** Leaves the download to the browser, which shows what it can't save. */
export function downloadImageUrl(url: string): void {
  const href = toHttpUrl(url);
  if (!href) return;
  const link = document.createElement("a");
  Object.assign(link, { href, download: imageFilename(url), target: "_blank", rel: "noopener noreferrer" });
  document.body.append(link);
  link.click();
  link.remove();
}

/** Offers the picture to the device's other apps, or saves it where there is no such thing. */
export async function shareImage(
  url: string,
  image: PrefetchedImage | undefined,
  saveAs: SaveAs,
): Promise<void> {
  const saveFile = () => (image ? saveAs(image.blob, image.filename) : saveAs(url, imageFilename(url)));
  if (!image || !canShareImageFiles()) return saveFile();
  const content = { files: [image.file] };
  try {
    if (navigator.canShare && !navigator.canShare(content)) throw new Error("The system refuses the file");
    await navigator.share(content);
  } catch (error) {
    if (error instanceof DOMException && error.name === "AbortError") return;
    console.warn("Failed to share image with the system", error);
    saveFile();
  }
}

export async function saveImage(
  url: string,
  prefetched: PrefetchedImage | undefined,
  saveAs: SaveAs,
): Promise<void> {
  if (prefetched) return shareImage(url, prefetched, saveAs);
  if (canShareImageFiles()) return downloadImageUrl(url);
  try {
    await shareImage(url, await fetchImageFile(url), saveAs);
  } catch (error) {
    console.warn("Unable to download image as a blob; opening the original URL", error);
    downloadImageUrl(url);
  }
}
