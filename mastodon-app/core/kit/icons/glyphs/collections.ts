/**
 * A card showing a person, with two shorter edges stacked above.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M4.5 9h15v11h-15zM6.5 6.3h11M8.5 3.6h7M12 11.5a1.6 1.6 0 1 0 0 3.2 1.6 1.6 0 0 0 0-3.2M8.8 17.8c.9-1.7 5.5-1.7 6.4 0"/>',
};
