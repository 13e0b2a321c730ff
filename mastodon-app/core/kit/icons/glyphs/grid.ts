/**
 * Four equal squares, two by two, each 5.8 wide.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M4.5 4.5h5.8v5.8H4.5zM13.7 4.5h5.8v5.8h-5.8zM4.5 13.7h5.8v5.8H4.5zM13.7 13.7h5.8v5.8h-5.8z"/>',
};
