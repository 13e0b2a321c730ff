/**
 * A box open at the upper right, with an arrow leaving there.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M13.5 4.5h6v6M19.5 4.5 11 13M10 5.5H4.5v14h14V14"/>',
};
