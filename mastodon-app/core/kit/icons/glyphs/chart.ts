/**
 * Two axes and a line that rises, dips and rises again.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M4.5 4.5v15h15M8 15l3.5-4.5 3 2.5 4.5-5.5"/>',
};
