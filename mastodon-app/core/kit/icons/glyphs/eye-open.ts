/**
 * Upper and lower lids around a ring for the pupil.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M3.5 12c4-6.5 13-6.5 17 0-4 6.5-13 6.5-17 0M12 9.6a2.4 2.4 0 1 0 0 4.8 2.4 2.4 0 0 0 0-4.8"/>',
};
