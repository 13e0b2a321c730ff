/**
 * Two quotation marks side by side, both of the same shape.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M10 7c-3.5.5-5 3-5 6v4h5v-5H7M19 7c-3.5.5-5 3-5 6v4h5v-5h-3"/>',
};
