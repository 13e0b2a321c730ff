/**
 * A wide box split by two uprights into three near-equal columns.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M4 5h16v14H4zM9.3 5v14M14.7 5v14"/>',
};
