/**
 * A lightning bolt, closed into one outline.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M13.5 3.5 5.5 13.5H11l-.5 7 8-10H13z"/>',
};
