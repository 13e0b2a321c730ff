const isDigit = (codePoint: number) => /\p{Nd}/u.test(String.fromCodePoint(codePoint));

/** "2025" for "۲۰۲۵": digits as numbers are read, whichever script the keyboard writes. */
export const toLatinDigits = (text: string): string =>
  text.replace(/\p{Nd}/gu, (digit) => {
    const codePoint = digit.codePointAt(0) ?? 0;
    let zero = codePoint;
    // The digits of each script stand in a row, from 0 to 9.
    while (isDigit(zero - 1)) zero -= 1;
    return String((codePoint - zero) % 10);
  });
