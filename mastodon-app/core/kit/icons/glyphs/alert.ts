/**
 * A triangle, point up, around an exclamation mark.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M12 4.5 3.5 19.5h17zM12 10v4.5M12 17h.01"/>',
};
