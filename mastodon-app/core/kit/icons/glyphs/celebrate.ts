/**
 * A party cone at the lower left, throwing streamers and dots.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M8.5 9 4 20l11-4.5zM13 4.5c1 1.7.5 3.2-1 4.5M19.5 11c-1.7-1-3.2-.5-4.5 1M16 8l3-3M8.7 5h.01M19 15.5h.01"/>',
};
