/**
 * Three dots in a column, made heavy by a stroke width of 3.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path stroke-width="3" d="M12 5.5v.01M12 12v.01M12 18.5v.01"/>',
};
