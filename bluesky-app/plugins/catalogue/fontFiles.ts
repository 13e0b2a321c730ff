import { isRecord } from "../readers.ts";

const WOFF2_BYTES = [0x77, 0x4f, 0x46, 0x32];
const WOFF_BYTES = [0x77, 0x4f, 0x46, 0x46];

const isWoff2 = (file: string) => file.toLowerCase().endsWith(".woff2");

function assertFontMagicBytes(file: string, bytes: Uint8Array): void {
  const expected = isWoff2(file) ? WOFF2_BYTES : WOFF_BYTES;
  if (!expected.every((byte, position) => bytes[position] === byte))
    throw new Error(`font "${file}" has invalid magic bytes`);
}

/** The file as the type that its name says; fails when its first bytes say otherwise. */
export function createFontBlob(file: string, bytes: Uint8Array<ArrayBuffer>): Blob {
  assertFontMagicBytes(file, bytes);
  return new Blob([bytes], { type: isWoff2(file) ? "font/woff2" : "font/woff" });
}

/** The bytes of a file that a Tangled server sent inside a JSON answer. */
export function decodeTangledBlobContent(data: unknown, file: string): Uint8Array<ArrayBuffer> {
  const { content, encoding } = isRecord(data) ? data : {};
  if (typeof content !== "string") throw new Error(`tangled blob response for "${file}" has no content`);
  if (encoding !== "base64") return new TextEncoder().encode(content);
  return Uint8Array.from(atob(content), (character) => character.charCodeAt(0));
}
