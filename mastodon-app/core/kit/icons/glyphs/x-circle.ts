/**
 * A diagonal cross inside a ring of radius 8.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M12 4a8 8 0 1 0 0 16 8 8 0 0 0 0-16M9.3 9.3l5.4 5.4M14.7 9.3l-5.4 5.4"/>',
};
