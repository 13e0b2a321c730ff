/**
 * Three corner squares, with loose marks in the lower right one.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M4.5 4.5H10V10H4.5zM14 4.5h5.5V10H14zM4.5 14H10v5.5H4.5zM14 14h2.5v2.5M19.5 14v.01M19.5 17v2.5H17M14 19.5v.01"/>',
};
