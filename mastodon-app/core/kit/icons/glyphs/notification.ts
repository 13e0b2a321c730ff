/**
 * A bell on its rim, with a short stroke below as clapper.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M6 16.5V10a6 6 0 0 1 12 0v6.5l1.5 1h-15zM10 20.5h4"/>',
};
