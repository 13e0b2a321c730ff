/**
 * A cloud outline, rounded above and flat along the bottom.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M7.5 18.5a4 4 0 0 1-.5-8 5.5 5.5 0 0 1 10.5 1 3.5 3.5 0 0 1 0 7z"/>',
};
