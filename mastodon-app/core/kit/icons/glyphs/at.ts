/**
 * An at sign: a small ring whose tail sweeps around it.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M15.5 12a3.5 3.5 0 1 0-7 0 3.5 3.5 0 0 0 7 0m0 0c0 4 4.5 3 4.5 0a8 8 0 1 0-3.5 6.6"/>',
};
