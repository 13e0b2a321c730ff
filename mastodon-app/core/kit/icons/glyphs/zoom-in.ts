/**
 * A magnifying glass with a plus sign in its lens.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M11 4.5a6.5 6.5 0 1 0 0 13 6.5 6.5 0 0 0 0-13M16 16l4 4M11 8.5v5M8.5 11h5"/>',
};
