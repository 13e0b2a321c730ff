/**
 * A square open at the upper right, where a pencil crosses it.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M12 5.5H4.5v14h14V12M18 4l2 2-8.5 8.5-2.7.7.7-2.7z"/>',
};
