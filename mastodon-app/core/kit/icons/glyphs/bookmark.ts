/**
 * An upright ribbon with a notch cut into its lower edge.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M6.5 4h11v16L12 15.5 6.5 20z"/>',
};
