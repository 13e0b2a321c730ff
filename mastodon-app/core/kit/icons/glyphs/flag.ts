/**
 * A pole at the left with a flag notched at its free edge.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M5.5 20.5v-16h13l-2.7 4.5 2.7 4.5h-13"/>',
};
