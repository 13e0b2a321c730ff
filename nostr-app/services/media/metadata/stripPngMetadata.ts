import { type ByteRange, concatRanges, insertBytes, toLetters, toView } from "./byteRanges.ts";
import { buildOrientationTiff, isTurned, readTiffOrientation } from "./orientation.ts";

const SIGNATURE = [137, 80, 78, 71, 13, 10, 26, 10];
/** Length, type and checksum. */
const CHUNK_FRAME = 12;
const REMOVED_TYPES = ["eXIf", "tEXt", "iTXt", "zTXt", "tIME", "caBX"];

let crcTable: Uint32Array | undefined;

function getCrcTable(): Uint32Array {
  crcTable ??= Uint32Array.from({ length: 256 }, (_, byte) => {
    let value = byte;
    for (let bit = 0; bit < 8; bit++) value = value & 1 ? 0xedb88320 ^ (value >>> 1) : value >>> 1;
    return value;
  });
  return crcTable;
}

export function crc32(bytes: Uint8Array): number {
  const table = getCrcTable();
  let value = 0xffffffff;
  for (const byte of bytes) value = (table[(value ^ byte) & 255] ?? 0) ^ (value >>> 8);
  return (value ^ 0xffffffff) >>> 0;
}

function buildOrientationChunk(orientation: number): Uint8Array {
  const tiff = buildOrientationTiff(orientation);
  const chunk = new Uint8Array(CHUNK_FRAME + tiff.length);
  const view = toView(chunk);
  view.setUint32(0, tiff.length);
  chunk.set(toLetters("eXIf"), 4);
  chunk.set(tiff, 8);
  view.setUint32(chunk.length - 4, crc32(chunk.subarray(4, chunk.length - 4)));
  return chunk;
}

/** Nothing for what is no sound PNG. */
export function stripPngMetadata(bytes: Uint8Array): Uint8Array<ArrayBuffer> | undefined {
  if (!SIGNATURE.every((byte, index) => bytes[index] === byte)) return undefined;
  const view = toView(bytes);
  const kept: ByteRange[] = [[0, SIGNATURE.length]];
  let orientation: number | undefined;
  let position = SIGNATURE.length;
  let keptSize = position;
  /** Where the picture's data begins in the result: browsers don't read behind it how to turn the picture. */
  let dataPosition: number | undefined;

  while (position + CHUNK_FRAME <= bytes.length) {
    const end = position + CHUNK_FRAME + view.getUint32(position);
    if (end > bytes.length) return undefined;
    const type = String.fromCharCode(...bytes.subarray(position + 4, position + 8));
    if (type === "eXIf") {
      orientation = readTiffOrientation(bytes.subarray(position + 8, end - 4)) ?? orientation;
    }
    if (type === "IDAT") dataPosition ??= keptSize;
    if (!REMOVED_TYPES.includes(type)) {
      kept.push([position, end]);
      keptSize += end - position;
    }
    position = end;
    if (type === "IEND") break;
  }
  const stripped = concatRanges(bytes, kept);
  return isTurned(orientation) && dataPosition !== undefined
    ? insertBytes(stripped, dataPosition, buildOrientationChunk(orientation))
    : stripped;
}
