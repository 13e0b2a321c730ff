/**
 * A clock whose upper left quarter is reduced to two dots.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M12 4a8 8 0 1 1-8 8M12 8v4.5l3 1.5M4.8 8.4h.01M7.5 5.5h.01"/>',
};
