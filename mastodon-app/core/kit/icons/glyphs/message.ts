/**
 * An envelope, its flap drawn as a wide V.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M4 6h16v12H4zM4 7l8 6 8-6"/>',
};
