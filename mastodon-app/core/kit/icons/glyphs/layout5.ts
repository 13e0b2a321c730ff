/**
 * A tall box with a strip along its foot holding two dots.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M6 4h12v16H6zM6 15.5h12M10 17.8h.01M14 17.8h.01"/>',
};
