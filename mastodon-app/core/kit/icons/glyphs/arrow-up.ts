/**
 * An upright shaft with its arrowhead at the upper end.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M12 19V5M6 11l6-6 6 6"/>',
};
