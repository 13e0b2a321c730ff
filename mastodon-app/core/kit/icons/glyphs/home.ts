/**
 * A house with a pitched roof and a door in the middle.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M4.5 10.5 12 4l7.5 6.5V20h-15zM9.5 20v-5.5h5V20"/>',
};
