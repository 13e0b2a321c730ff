/**
 * A hand with its index finger pointing up.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M9.5 14V5.5a1.6 1.6 0 0 1 3.2 0v5l4.7 1.2c1.3.3 1.9 1.2 1.8 2.5l-.7 5.8h-7l-5-5.7c-.9-1.1.6-2.7 1.8-1.7z"/>',
};
