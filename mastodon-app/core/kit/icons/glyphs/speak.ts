/**
 * Five upright bars like a sound wave, tallest in the middle.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M5 10.5v3M8.5 7.5v9M12 4.5v15M15.5 8.5v7M19 10.5v3"/>',
};
