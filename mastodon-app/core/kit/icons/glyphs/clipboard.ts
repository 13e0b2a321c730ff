/**
 * A board with a clip on top and two lines of text.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M8.5 5.5h-3V20h13V5.5h-3M8.5 4h7v3.5h-7zM9 12h6M9 15.5h3.5"/>',
};
