/**
 * Two small rings joined by an upright, a line beside each.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M6 4.5a2 2 0 1 0 0 4 2 2 0 0 0 0-4M6 8.5v7M6 15.5a2 2 0 1 0 0 4 2 2 0 0 0 0-4M12 6.5h8M12 17.5h8"/>',
};
