/**
 * A loudspeaker with two arcs of sound at its right.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M4 9.5h3.5L12 5.5v13l-4.5-4H4zM15.5 9.5a3.5 3.5 0 0 1 0 5M18 7a7 7 0 0 1 0 10"/>',
};
