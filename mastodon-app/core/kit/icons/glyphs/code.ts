/**
 * Two angle brackets facing outwards with a slash between them.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M8.5 7l-5 5 5 5M15.5 7l5 5-5 5M13.5 5l-3 14"/>',
};
