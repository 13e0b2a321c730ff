/**
 * A single open angle pointing down, without a shaft.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="m6.5 9.5 5.5 5.5 5.5-5.5"/>',
};
