/**
 * A padlock whose shackle ends in the air at the right.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M5.5 10.5h13V20h-13zM8.5 10.5V7.5a3.5 3.5 0 0 1 6.8-1.2"/>',
};
