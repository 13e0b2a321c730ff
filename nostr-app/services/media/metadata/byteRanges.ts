/** From the first byte to the one behind the last. */
export type ByteRange = [start: number, end: number];

/** The ranges one after the other, copied once. */
export function concatRanges(bytes: Uint8Array, ranges: ByteRange[]): Uint8Array<ArrayBuffer> {
  // Each end lies one behind its range's last byte, so end minus start is the length: [0, 2] and
  // [4, 7] give 5 bytes.
  const result = new Uint8Array(ranges.reduce((size, [start, end]) => size + end - start, 0));
  let position = 0;
  for (const [start, end] of ranges) {
    result.set(bytes.subarray(start, end), position);
    position += end - start;
  }
  return result;
}

/**
 * Neither input is changed. A position of 0 puts the new bytes in front, and one equal to the
 * length appends them.
 */
export function insertBytes(
  bytes: Uint8Array,
  position: number,
  inserted: Uint8Array,
): Uint8Array<ArrayBuffer> {
  const result = new Uint8Array(bytes.length + inserted.length);
  result.set(bytes.subarray(0, position));
  result.set(inserted, position);
  result.set(bytes.subarray(position), position + inserted.length);
  return result;
}

/**
 * The offset matters for subarrays: without it, the view would read from the start of the
 * underlying buffer.
 */
export const toView = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);

/** Whether the letters stand at that place. */
export function hasLetters(bytes: Uint8Array, position: number, letters: string): boolean {
  return (
    position + letters.length <= bytes.length &&
    Array.from(letters).every((letter, index) => bytes[position + index] === letter.charCodeAt(0))
  );
}

/**
 * One byte per letter, so only character codes up to 255 survive; higher ones wrap.
 */
export const toLetters = (text: string) => Uint8Array.from(text, (letter) => letter.charCodeAt(0));
