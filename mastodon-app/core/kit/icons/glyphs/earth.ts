/**
 * A globe: a ring, its equator and two curved meridians.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M12 4a8 8 0 1 0 0 16 8 8 0 0 0 0-16M4 12h16M12 4c-5 5-5 11 0 16 5-5 5-11 0-16"/>',
};
