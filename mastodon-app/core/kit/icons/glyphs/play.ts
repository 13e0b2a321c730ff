/**
 * A triangle pointing right, closed into one outline.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M7.5 4.5 19.5 12l-12 7.5z"/>',
};
