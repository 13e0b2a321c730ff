/**
 * A camera body with a raised top and a round lens.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M4 7.5h3.5L9 5h6l1.5 2.5H20V19H4zM12 9.8a3.2 3.2 0 1 0 0 6.4 3.2 3.2 0 0 0 0-6.4"/>',
};
