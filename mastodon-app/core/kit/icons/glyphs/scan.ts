/**
 * Four corner brackets with a level line across the middle.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M4.5 8.5v-4h4M15.5 4.5h4v4M19.5 15.5v4h-4M8.5 19.5h-4v-4M4.5 12h15"/>',
};
