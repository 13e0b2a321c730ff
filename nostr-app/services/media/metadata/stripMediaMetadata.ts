import { stripJpegMetadata } from "./stripJpegMetadata.ts";
import { stripPngMetadata } from "./stripPngMetadata.ts";
import { stripWebpMetadata } from "./stripWebpMetadata.ts";

type Stripper = (bytes: Uint8Array<ArrayBuffer>) => Uint8Array<ArrayBuffer> | undefined;

/** By the media type that the file claims. Others are never read: a film may be too large for that. */
const METADATA_STRIPPERS = new Map<string, Stripper>([
  ["image/jpeg", stripJpegMetadata],
  ["image/png", stripPngMetadata],
  ["image/webp", stripWebpMetadata],
]);

/**
 * The same picture without where, when and with what it was taken. Only how it is to be turned stays. What can't be read
 * is given back as it is.
 */
export async function stripMediaMetadata(file: File): Promise<File> {
  if (!METADATA_STRIPPERS.has(file.type)) return file;
  try {
    const bytes = new Uint8Array(await file.arrayBuffer());
    // A name such as "photo.png" says little: many of these are JPEGs. Each stripper takes its own format only.
    const stripped = [...METADATA_STRIPPERS.values()].reduce<ReturnType<Stripper>>(
      (found, strip) => found ?? strip(bytes),
      undefined,
    );
    if (!stripped || stripped.length === bytes.length) return file;
    return new File([stripped], file.name, { type: file.type, lastModified: file.lastModified });
  } catch (error) {
    console.warn("[upload] metadata could not be removed:", error);
    return file;
  }
}
