/**
 * A slanting paper clip, drawn as one stroke coiling inwards.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M19.5 11.5l-7.5 7.5a4.5 4.5 0 0 1-6.4-6.4l8-8a3 3 0 0 1 4.3 4.3l-7.8 7.8a1.5 1.5 0 0 1-2.1-2.1l7-7"/>',
};
