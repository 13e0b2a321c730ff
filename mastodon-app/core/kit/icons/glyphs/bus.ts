/**
 * A bus from the front: window line, two lamps, two wheels.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M5 5h14v12H5zM5 11.5h14M8 17v2.5M16 17v2.5M8.3 14.3h.01M15.7 14.3h.01"/>',
};
