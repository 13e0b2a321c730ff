/**
 * A slanting pencil, tip at the lower left, banded near its end.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M16 4.5 19.5 8 8.5 19l-4.5 1 1-4.5zM13.5 7l3.5 3.5"/>',
};
