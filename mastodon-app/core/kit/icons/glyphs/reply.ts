/**
 * An arrow to the left whose tail bends up at the right.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M10 18 4.5 12.5 10 7M5 12.5h8c4 0 6.5-2.5 6.5-7"/>',
};
