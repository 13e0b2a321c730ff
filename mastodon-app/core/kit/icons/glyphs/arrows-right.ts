/**
 * Two open angles side by side, both pointing right.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M5.5 6l6 6-6 6M12.5 6l6 6-6 6"/>',
};
