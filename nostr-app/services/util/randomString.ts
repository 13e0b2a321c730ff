const HEX_DIGITS = "0123456789abcdef";
const LETTERS_AND_DIGITS = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789";

/** For ids, not for secrets. */
export function randomString(length = 32, { isHex = false } = {}): string {
  const characters = isHex ? HEX_DIGITS : LETTERS_AND_DIGITS;
  // Bytes beyond the last whole multiple would make the first characters more likely.
  const limit = 256 - (256 % characters.length);
  let text = "";
  while (text.length < length) {
    for (const byte of crypto.getRandomValues(new Uint8Array(length - text.length))) {
      if (byte < limit) text += characters[byte % characters.length];
    }
  }
  return text;
}
