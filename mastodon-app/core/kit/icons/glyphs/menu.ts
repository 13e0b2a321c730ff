/**
 * Three level lines, the lowest shorter: 10 wide instead of 16.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M4 7h16M4 12h16M4 17h10"/>',
};
