/**
 * An upward arrow rising out of an open tray.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M12 15.5v-11M7.5 9 12 4.5 16.5 9M4.5 15.5V20h15v-4.5"/>',
};
