/**
 * Head and shortened shoulders, with a plus sign at the lower right.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M10 4.5a3.5 3.5 0 1 0 0 7 3.5 3.5 0 0 0 0-7M3.5 20c.5-4 3-5.5 6.5-5.5 1.5 0 3 .3 4 1M18 14v6M15 17h6"/>',
};
