/**
 * A clock whose ring ends in a backward arrow, upper left.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M5 8a8 8 0 1 1-1 4M4.5 4v4h4M12 8v4.5l3 1.5"/>',
};
