/**
 * A loudspeaker with a small cross where sound would leave it.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M4 9.5h3.5L12 5.5v13l-4.5-4H4zM15.7 9.7l4.6 4.6M20.3 9.7l-4.6 4.6"/>',
};
