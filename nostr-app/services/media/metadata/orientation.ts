import { hasLetters, toView } from "./byteRanges.ts";

/** Stands before the block in a JPEG, and in a WebP of some programs. */
export const EXIF_HEADER = "Exif\0\0";

const ORIENTATION_TAG = 274;
const ENTRY_SIZE = 12;

/** How a picture is to be turned, from 1 (not at all) to 8, out of the block that cameras write. */
export function readTiffOrientation(bytes: Uint8Array): number | undefined {
  if (bytes.length < 8) return undefined;
  const view = toView(bytes);
  const order = String.fromCharCode(view.getUint8(0), view.getUint8(1));
  if (order !== "II" && order !== "MM") return undefined;
  const isLittleEndian = order === "II";
  if (view.getUint16(2, isLittleEndian) !== 42) return undefined;
  const directory = view.getUint32(4, isLittleEndian);
  if (directory + 2 > bytes.length) return undefined;

  const count = view.getUint16(directory, isLittleEndian);
  for (let index = 0; index < count; index++) {
    const entry = directory + 2 + index * ENTRY_SIZE;
    if (entry + ENTRY_SIZE > bytes.length) return undefined;
    if (view.getUint16(entry, isLittleEndian) !== ORIENTATION_TAG) continue;
    const orientation = view.getUint16(entry + 8, isLittleEndian);
    return orientation >= 1 && orientation <= 8 ? orientation : undefined;
  }
  return undefined;
}

/** The same for a block that may have its header before it. */
export function readExifOrientation(bytes: Uint8Array): number | undefined {
  return readTiffOrientation(hasLetters(bytes, 0, EXIF_HEADER) ? bytes.subarray(EXIF_HEADER.length) : bytes);
}

/** Upright pictures need no word about it. */
export const isTurned = (orientation: number | undefined): orientation is number =>
  orientation !== undefined && orientation !== 1;

/** A block that says how to turn the picture, and nothing else. */
export function buildOrientationTiff(orientation: number): Uint8Array {
  const bytes = new Uint8Array(26);
  const view = toView(bytes);
  bytes.set([77, 77, 0, 42]);
  view.setUint32(4, 8);
  view.setUint16(8, 1);
  view.setUint16(10, ORIENTATION_TAG);
  view.setUint16(12, 3);
  view.setUint32(14, 1);
  view.setUint16(18, orientation);
  return bytes;
}
