/**
 * A feather leaning right, its tip at the lower left.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M5 20c0-9 5-15.5 15-16-.5 9-6 13-13 13M5 20l7-8"/>',
};
