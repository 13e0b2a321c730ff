/**
 * A nearly closed ring ending in an arrowhead, upper right.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M19 12a7 7 0 1 1-2-5l2 2M19 4.5V9h-4.5"/>',
};
