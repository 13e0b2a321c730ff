/**
 * A funnel, wide at the top, with a narrow spout below.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M4.5 5h15L14 12.5V19l-4-2v-4.5z"/>',
};
