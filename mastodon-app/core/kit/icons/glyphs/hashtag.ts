/**
 * Two slanting strokes crossed by two level ones.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M9.5 4.5 7.5 19.5M16.5 4.5l-2 15M5 9h15M4 15h15"/>',
};
