/**
 * A character of crossing strokes, with a capital A beside it.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M3.5 6.5h10M8.5 4v2.5M11.5 6.5c-.8 4-3.5 6.8-7.5 8.5M6 10c1 2 2.5 3.5 5 4.7M12 20l4.2-9.5 4.3 9.5M13.5 16.7h5.5"/>',
};
