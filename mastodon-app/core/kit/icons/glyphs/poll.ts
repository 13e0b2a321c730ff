/**
 * Three upright bars on one base, the middle one tallest.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M6 19.5v-9M12 19.5v-15M18 19.5v-6"/>',
};
