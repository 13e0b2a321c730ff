/**
 * A single open angle pointing right, without a shaft.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="m9.5 6 6 6-6 6"/>',
};
