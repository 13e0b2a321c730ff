/**
 * A pushpin from the side, its needle pointing straight down.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M8.5 4h7M9.5 4l-.3 6L6 14h12l-3.2-4-.3-6M12 14v6.5"/>',
};
