/**
 * A heart with a jagged crack running down from its notch.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M12 20S4 15 4 9.3A4.3 4.3 0 0 1 12 7.5a4.3 4.3 0 0 1 8 1.8C20 15 12 20 12 20M12 7.5l-2 3.5 3.5 1.5L12 16"/>',
};
