/**
 * A level shaft with its arrowhead at the right end.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M5 12h14M13 6l6 6-6 6"/>',
};
