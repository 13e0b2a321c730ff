/**
 * A root sign with an x under its bar.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M3.5 13.5H6l2.8 6L13 4.5h7.5M13.5 11.5l5.5 6.5M19 11.5 13.5 18"/>',
};
