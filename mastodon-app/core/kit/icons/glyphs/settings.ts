/**
 * Two upright sliders with their knobs at different heights.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M7.5 4v9M7.5 17v3M5.5 15h4M16.5 4v3M16.5 11v9M14.5 9h4"/>',
};
