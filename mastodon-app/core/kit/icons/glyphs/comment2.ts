/**
 * Two speech bubbles; the rear one is drawn only where it shows.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M4 4.5h11.5v8.5H9l-3 2.5V13H4zM18.5 8.5H20V17h-2v2.8L15 17h-4.5"/>',
};
