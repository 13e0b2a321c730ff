/**
 * A crescent between two arcs, radius 8 outside and 6.5 inside.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M4.5 14A8 8 0 1 0 14 4.5a6.5 6.5 0 0 1-9.5 9.5"/>',
};
