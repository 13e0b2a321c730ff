/**
 * Three dots in a row, made heavy by a stroke width of 3.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path stroke-width="3" d="M5.5 12h.01M12 12h.01M18.5 12h.01"/>',
};
