const isDigit = (codePoint: number) => /\p{Nd}/u.test(String.fromCodePoint(codePoint));

/** The digits of each script stand in a row, from 0 to 9. */
function toAscii(digit: string): string {
  const codePoint = digit.codePointAt(0) ?? 0;
  let zero = codePoint;
  while (isDigit(zero - 1)) zero -= 1;
  return String((codePoint - zero) % 10);
}

/** The whole number at the beginning of a text, in the digits of whichever script the keyboard writes; else NaN. */
export const parseWholeNumber = (text: string): number =>
  Number.parseInt(text.replace(/\p{Nd}/gu, toAscii), 10);
