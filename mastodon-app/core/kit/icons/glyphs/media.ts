/**
 * A framed picture: hills along the bottom, a dot for the sun.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M4 5h16v14H4zM4 16l5-5 4 4 2.5-2.5L20 17M15.5 9h.01"/>',
};
