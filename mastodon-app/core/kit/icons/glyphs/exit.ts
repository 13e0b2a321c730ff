/**
 * A frame open on the right, with an arrow leaving through it.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M13 4.5H4.5v15H13M10 12h10.5M16.5 8l4 4-4 4"/>',
};
