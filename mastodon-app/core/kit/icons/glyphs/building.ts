/**
 * A tall block with windows, a lower one beside it, on a ground line.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M6 20V4.5h8V20M14 9.5h4.5V20M4 20h16M9 8.5h2M9 12h2M9 15.5h2"/>',
};
