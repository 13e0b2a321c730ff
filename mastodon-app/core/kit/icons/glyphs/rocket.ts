/**
 * A rocket climbing to the upper right, with fins and a porthole.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M8.5 15.5C8 9.5 12.5 4.5 19.5 4.5c0 7-5 11.5-11 11M9.3 10.5H6L4 14l4.4.3M13.5 14.7V18L10 20l-.3-4.4M14.5 9.5h.01M5 19l1-1"/>',
};
