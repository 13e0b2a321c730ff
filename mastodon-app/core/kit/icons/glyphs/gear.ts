/**
 * Two level sliders with knobs at different places, no toothed wheel.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M4 7.5h9M17 7.5h3M15 5.5v4M4 16.5h3M11 16.5h9M9 14.5v4"/>',
};
