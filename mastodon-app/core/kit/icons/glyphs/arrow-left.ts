/**
 * A level shaft with its arrowhead at the left end.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M19 12H5M11 6l-6 6 6 6"/>',
};
