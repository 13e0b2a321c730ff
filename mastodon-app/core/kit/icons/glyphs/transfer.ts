/**
 * Two opposed arrows, the upper to the right, the lower left.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M4.5 8.5h15l-4-4M19.5 15.5h-15l4 4"/>',
};
