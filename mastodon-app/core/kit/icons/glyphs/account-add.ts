/**
 * Head and shoulders, with a plus sign at the upper right.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M10 4.5a3.5 3.5 0 1 0 0 7 3.5 3.5 0 0 0 0-7M3.5 20c.5-4 3-5.5 6.5-5.5s6 1.5 6.5 5.5M18.5 5v6M15.5 8h6"/>',
};
