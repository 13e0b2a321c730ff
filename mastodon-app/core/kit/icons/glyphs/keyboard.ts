/**
 * A wide box with four dots for keys above a long bar.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M3.5 6.5h17v11h-17zM7 10.3h.01M10.3 10.3h.01M13.7 10.3h.01M17 10.3h.01M8.5 14h7"/>',
};
