/**
 * A megaphone opening to the right, with a handle below.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M4 9.5h4.5l9-5v14l-9-4.5H4zM7.5 14 9 19.5h2.7L10.2 14.8M20.5 10v3"/>',
};
