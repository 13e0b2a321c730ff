/**
 * A round face with two dots for eyes and a smile.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M12 4a8 8 0 1 0 0 16 8 8 0 0 0 0-16M8.5 14c1.5 2.5 5.5 2.5 7 0M9.5 10h.01M14.5 10h.01"/>',
};
