/**
 * A lowered lid, one curve, with three lashes beneath it.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M3.5 9.5c4 5.5 13 5.5 17 0M12 13.7V17M6.5 12.5 5 15.5M17.5 12.5l1.5 3"/>',
};
