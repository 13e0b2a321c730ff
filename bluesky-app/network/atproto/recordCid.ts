/**
 * Works out a record's content identifier in the page, without asking a server. computeRecordCid
 * hands one growing byte array to cborEncodeValue, which walks the record recursively and lets the
 * helpers append to that array in order. The finished bytes are hashed, and a fixed header and the
 * hash are written as base32 text. Equal records must give equal bytes, so values without a single
 * agreed form throw instead of being approximated.
 */
const CID_BASE32_ALPHABET = "abcdefghijklmnopqrstuvwxyz234567";
/** CID version 1, DAG-CBOR, SHA-256, 32 bytes. */
const CID_HEADER = [0x01, 0x71, 0x12, 0x20];
const encoder = new TextEncoder();

/**
 * Writes five bits per character, highest bits first, without padding characters at the end.
 */
export function base32Encode(bytes: Iterable<number>): string {
  let text = "";
  let buffer = 0;
  let bits = 0;
  for (const byte of bytes) {
    // At most 4 bits wait from the byte before, so 12 bits hold everything still needed. The mask
    // drops those already written and keeps the buffer small on long input.
    buffer = ((buffer << 8) | byte) & 0xfff;
    bits += 8;
    while (bits >= 5) {
      bits -= 5;
      text += CID_BASE32_ALPHABET.charAt((buffer >> bits) & 31);
    }
  }
  // Left-over bits are moved to the top of a last group of five: 3 remaining bits 111 become
  // 11100. Empty input gives an empty text.
  return bits > 0 ? text + CID_BASE32_ALPHABET.charAt((buffer << (5 - bits)) & 31) : text;
}

/**
 * Reverses base32Encode. Fewer than eight bits left at the end yield no byte: "74" holds 10 bits,
 * which give 0xff and 2 dropped bits.
 */
export function base32Decode(text: string): number[] {
  const bytes: number[] = [];
  let buffer = 0;
  let bits = 0;
  for (const character of text) {
    const value = CID_BASE32_ALPHABET.indexOf(character);
    if (value === -1) throw new Error(`Invalid base32 character: ${character}`);
    // Up to 7 waiting bits and 5 new ones make 12, hence the same mask as in the encoder.
    buffer = ((buffer << 5) | value) & 0xfff;
    bits += 5;
    if (bits >= 8) {
      bits -= 8;
      bytes.push((buffer >> bits) & 0xff);
    }
  }
  return bytes;
}

/** The head of a data item in its shortest form. Eight-byte lengths go beyond what the shift operators can do. */
export function cborTypeAndArg(bytes: number[], majorType: number, arg: number): void {
  // The major type takes the top three bits of the first byte, which leaves five for the argument
  // or for a code of its width.
  const type = majorType * 32;
  if (arg < 24) {
    bytes.push(type + arg);
    return;
  }
  // Codes 24 to 27 announce 1, 2, 4 or 8 following bytes. The smallest that fits must be taken:
  // 255 needs one byte, 256 two.
  const [information, length] =
    arg < 2 ** 8 ? [24, 1] : arg < 2 ** 16 ? [25, 2] : arg < 2 ** 32 ? [26, 4] : [27, 8];
  bytes.push(type + information);
  // The highest byte goes first: 65,536 is written as 0, 1, 0, 0.
  for (let place = length - 1; place >= 0; place--) bytes.push(Math.floor(arg / 2 ** (8 * place)) % 256);
}

/**
 * The head counts UTF-8 bytes, not characters: "ü" has length 2 and becomes 62 c3 bc.
 */
function encodeText(bytes: number[], text: string): void {
  const encoded = encoder.encode(text);
  cborTypeAndArg(bytes, 3, encoded.length);
  for (const byte of encoded) bytes.push(byte);
}

/**
 * A link is written in binary: tag 42, then a byte string with a zero byte before the identifier.
 * That extra byte is why the length is one more than the decoded one.
 */
function encodeCidLink(bytes: number[], link: string): void {
  if (!link.startsWith("b")) throw new Error(`Unsupported CID multibase (expected base32): ${link}`);
  const cid = base32Decode(link.slice(1));
  bytes.push(0xd8, 0x2a);
  cborTypeAndArg(bytes, 2, cid.length + 1);
  bytes.push(0, ...cid);
}

/**
 * Lets through object literals and objects without a prototype. Class instances such as Date are
 * kept out, as they would otherwise be encoded by their own properties alone.
 */
function isPlainMap(value: unknown): value is Record<string, unknown> {
  if (typeof value !== "object" || value === null) return false;
  const prototype: unknown = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === null;
}

/** Shorter keys first, then byte by byte. */
function compareKeys(a: Uint8Array, b: Uint8Array): number {
  if (a.length !== b.length) return a.length - b.length;
  // Looks for the first differing byte; for keys of equal length it alone decides the order.
  const position = a.findIndex((byte, index) => byte !== b[index]);
  return position === -1 ? 0 : (a[position] ?? 0) - (b[position] ?? 0);
}

function encodeMap(bytes: number[], map: Record<string, unknown>): void {
  const entries = Object.entries(map)
    .filter(([, value]) => value !== undefined)
    .map(([key, value]) => ({ key, value, keyBytes: encoder.encode(key) }))
    .sort((a, b) => compareKeys(a.keyBytes, b.keyBytes));
  // Undefined properties are gone by now, so the number in the head agrees with the entries that
  // follow.
  cborTypeAndArg(bytes, 5, entries.length);
  for (const { key, value } of entries) {
    encodeText(bytes, key);
    cborEncodeValue(bytes, value);
  }
}

/** Appends a value in the one form that every server gives it, so that hashes agree. */
export function cborEncodeValue(bytes: number[], value: unknown): void {
  if (typeof value === "string") {
    encodeText(bytes, value);
  } else if (typeof value === "number") {
    // Beyond the safe integers, neighbouring whole numbers can share one representation, so the
    // value might not be the one that was meant.
    if (!Number.isSafeInteger(value)) throw new Error(`Cannot CBOR-encode non-integer number: ${value}`);
    // Negative numbers have their own major type and store -1 - n, so -25 is written with the
    // argument 24.
    if (value >= 0) cborTypeAndArg(bytes, 0, value);
    else cborTypeAndArg(bytes, 1, -value - 1);
  } else if (typeof value === "boolean") {
    bytes.push(value ? 0xf5 : 0xf4);
  } else if (value === null) {
    bytes.push(0xf6);
  } else if (Array.isArray(value)) {
    cborTypeAndArg(bytes, 4, value.length);
    for (const element of value) cborEncodeValue(bytes, element);
  } else if (isPlainMap(value)) {
    const { $link } = value;
    // Only an object with $link as its single key is a link; with another key beside it, it is
    // encoded as a map.
    if (typeof $link === "string" && Object.keys(value).length === 1) encodeCidLink(bytes, $link);
    else encodeMap(bytes, value);
  } else {
    throw new Error(`Cannot CBOR-encode value of type ${typeof value}`);
  }
}

/** The content identifier that the server will give a record, known before it is written. */
export async function computeRecordCid(record: object): Promise<string> {
  const bytes: number[] = [];
  cborEncodeValue(bytes, record);
  const digest = new Uint8Array(await crypto.subtle.digest("SHA-256", new Uint8Array(bytes)));
  // The 4 header bytes and 32 hash bytes are 288 bits, or 58 characters. The "b" in front names
  // the base32 alphabet, as encodeCidLink expects it.
  return `b${base32Encode([...CID_HEADER, ...digest])}`;
}
