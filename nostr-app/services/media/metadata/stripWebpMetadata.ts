import { type ByteRange, concatRanges, hasLetters, insertBytes, toLetters, toView } from "./byteRanges.ts";
import { buildOrientationTiff, isTurned, readExifOrientation } from "./orientation.ts";

const HEADER_SIZE = 12;
const CHUNK_HEADER = 8;
const REMOVED_IDS = ["EXIF", "XMP ", "C2PA"];
/** Where an extended header says what else the file holds. */
const FLAGS_POSITION = 20;
const Flag = { XMP: 4, EXIF: 8 } as const;

function buildOrientationChunk(orientation: number): Uint8Array {
  const tiff = buildOrientationTiff(orientation);
  const chunk = new Uint8Array(CHUNK_HEADER + tiff.length);
  chunk.set(toLetters("EXIF"));
  toView(chunk).setUint32(4, tiff.length, true);
  chunk.set(tiff, CHUNK_HEADER);
  return chunk;
}

/** Nothing for what is no sound WebP; the same bytes when there is nothing to remove. */
export function stripWebpMetadata(bytes: Uint8Array<ArrayBuffer>): Uint8Array<ArrayBuffer> | undefined {
  if (!hasLetters(bytes, 0, "RIFF") || !hasLetters(bytes, 8, "WEBP")) return undefined;
  const view = toView(bytes);
  const kept: ByteRange[] = [[0, HEADER_SIZE]];
  let orientation: number | undefined;
  let hasRemoved = false;
  let position = HEADER_SIZE;

  while (position + CHUNK_HEADER <= bytes.length) {
    const id = String.fromCharCode(...bytes.subarray(position, position + 4));
    const size = view.getUint32(position + 4, true);
    const end = position + CHUNK_HEADER + size + (size % 2);
    if (end > bytes.length) return undefined;
    if (id === "EXIF") {
      const exif = bytes.subarray(position + CHUNK_HEADER, position + CHUNK_HEADER + size);
      orientation = readExifOrientation(exif) ?? orientation;
    }
    if (REMOVED_IDS.includes(id)) hasRemoved = true;
    else kept.push([position, end]);
    position = end;
  }
  if (!hasRemoved) return bytes;

  const stripped = concatRanges(bytes, kept);
  const result = isTurned(orientation)
    ? insertBytes(stripped, stripped.length, buildOrientationChunk(orientation))
    : stripped;
  toView(result).setUint32(4, result.length - 8, true);
  if (result.length > FLAGS_POSITION && hasLetters(result, HEADER_SIZE, "VP8X")) {
    const flags = (result[FLAGS_POSITION] ?? 0) & ~(Flag.XMP | Flag.EXIF);
    result[FLAGS_POSITION] = isTurned(orientation) ? flags | Flag.EXIF : flags;
  }
  return result;
}
