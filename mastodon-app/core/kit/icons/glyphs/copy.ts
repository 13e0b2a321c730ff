/**
 * Two overlapping sheets, the rear outline left open behind the front.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M9 8.5h10.5V20H9zM15 8.5v-4H4.5V16H9"/>',
};
