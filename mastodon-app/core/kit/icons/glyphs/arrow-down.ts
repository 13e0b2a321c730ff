/**
 * An upright shaft with its arrowhead at the lower end.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M12 5v14M6 13l6 6 6-6"/>',
};
