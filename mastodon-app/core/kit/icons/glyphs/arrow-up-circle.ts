/**
 * An upward arrow inside a ring of radius 8.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M12 4a8 8 0 1 0 0 16 8 8 0 0 0 0-16M12 16V8.5M8.8 11.5 12 8.3l3.2 3.2"/>',
};
