/**
 * An upward arrow that stops short of a bar above it.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M5 4.5h14M12 20V8.5M6.5 14 12 8.5l5.5 5.5"/>',
};
