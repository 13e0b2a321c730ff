/**
 * Head and shoulders, centred in the box, with nothing beside them.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M12 4a3.8 3.8 0 1 0 0 7.6A3.8 3.8 0 0 0 12 4M4.5 20c.7-4 3.5-5.5 7.5-5.5s6.8 1.5 7.5 5.5"/>',
};
