import { type ByteRange, concatRanges, hasLetters, insertBytes, toLetters, toView } from "./byteRanges.ts";
import { buildOrientationTiff, EXIF_HEADER, isTurned, readExifOrientation } from "./orientation.ts";

const Marker = { END: 217, SCAN: 218, APP0: 224, APP1: 225, APP15: 239, COMMENT: 254 } as const;
/** Without these the picture looks different: its density, colour profile and colour transform. */
const KEPT_APP_MARKERS: readonly number[] = [Marker.APP0, 226, 238];

/** Place and camera stand in APP1, but cameras of several makers name themselves in segments of their own as well. */
const isMetadata = (marker: number): boolean =>
  marker === Marker.COMMENT ||
  (marker >= Marker.APP0 && marker <= Marker.APP15 && !KEPT_APP_MARKERS.includes(marker));

/** Where the picture's data ends: at the next marker that is neither a padded byte nor a restart. */
function findScanEnd(bytes: Uint8Array, start: number): number | undefined {
  for (let position = start; position + 1 < bytes.length; position++) {
    const next = bytes[position + 1] ?? 0;
    if (bytes[position] === 255 && next !== 0 && next !== 255 && (next < 208 || next > 215)) return position;
  }
  return undefined;
}

function buildOrientationSegment(orientation: number): Uint8Array {
  const tiff = buildOrientationTiff(orientation);
  const segment = new Uint8Array(4 + EXIF_HEADER.length + tiff.length);
  segment.set([255, Marker.APP1]);
  toView(segment).setUint16(2, segment.length - 2);
  segment.set(toLetters(EXIF_HEADER), 4);
  segment.set(tiff, 4 + EXIF_HEADER.length);
  return segment;
}

/** Nothing for what is no sound JPEG. */
export function stripJpegMetadata(bytes: Uint8Array): Uint8Array<ArrayBuffer> | undefined {
  if (bytes.length < 4 || bytes[0] !== 255 || bytes[1] !== 216) return undefined;
  const view = toView(bytes);
  const kept: ByteRange[] = [[0, 2]];
  let orientation: number | undefined;
  let hasScan = false;
  let position = 2;

  while (position + 1 < bytes.length) {
    const marker = bytes[position + 1] ?? 0;
    const isMarker = bytes[position] === 255;
    if (isMarker && marker === 255) {
      position += 1;
      continue;
    }
    if (isMarker && hasScan && marker === Marker.END) {
      // Some phones put a second picture or a film behind the first, which name place and camera again.
      kept.push([position, position + 2]);
      break;
    }
    const end = position + 4 > bytes.length ? Number.NaN : position + 2 + view.getUint16(position + 2);
    if (!isMarker || !(end >= position + 4 && end <= bytes.length)) {
      if (!hasScan) return undefined;
      // Damaged, but there is a picture to see.
      kept.push([position, bytes.length]);
      break;
    }
    if (marker === Marker.SCAN) {
      hasScan = true;
      const scanEnd = findScanEnd(bytes, end) ?? bytes.length;
      kept.push([position, scanEnd]);
      position = scanEnd;
      continue;
    }
    if (marker === Marker.APP1 && hasLetters(bytes, position + 4, EXIF_HEADER)) {
      orientation = readExifOrientation(bytes.subarray(position + 4, end)) ?? orientation;
    }
    if (!isMetadata(marker)) kept.push([position, end]);
    position = end;
  }
  const stripped = concatRanges(bytes, kept);
  return isTurned(orientation) ? insertBytes(stripped, 2, buildOrientationSegment(orientation)) : stripped;
}
