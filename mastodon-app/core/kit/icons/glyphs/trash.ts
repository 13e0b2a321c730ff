/**
 * A bin with a lid, a handle and two ribs.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M4.5 7h15M9 7V4.5h6V7M6.3 7l.9 13h9.6l.9-13M10.3 11v5M13.7 11v5"/>',
};
