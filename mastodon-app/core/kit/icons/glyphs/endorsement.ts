/**
 * A rosette: a ring with two ribbon tails hanging below.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M12 4a5.5 5.5 0 1 0 0 11 5.5 5.5 0 0 0 0-11M8.5 14l-1 6.5 4.5-2.3 4.5 2.3-1-6.5"/>',
};
