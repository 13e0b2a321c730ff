/**
 * A disc of radius 6, filled with the surrounding text colour.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path fill="currentColor" d="M12 6a6 6 0 1 0 0 12 6 6 0 0 0 0-12"/>',
};
