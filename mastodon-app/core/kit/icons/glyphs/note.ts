/**
 * A sheet with a folded lower right corner and two text lines.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M4.5 4.5h15V14L14 19.5H4.5zM14 19.5V14h5.5M8 8.8h8M8 12.3h3.5"/>',
};
