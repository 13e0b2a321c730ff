/**
 * Two strokes, each 14 long, crossing in the middle.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M12 5v14M5 12h14"/>',
};
