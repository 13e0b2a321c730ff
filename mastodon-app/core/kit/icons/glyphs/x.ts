/**
 * Two diagonal strokes, corner to corner, crossing in the middle.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M6 6l12 12M18 6 6 18"/>',
};
