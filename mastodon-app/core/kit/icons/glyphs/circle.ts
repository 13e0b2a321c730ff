/**
 * A plain ring, radius 8, around the middle of the box.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M12 4a8 8 0 1 0 0 16 8 8 0 0 0 0-16"/>',
};
