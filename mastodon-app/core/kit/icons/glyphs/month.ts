/**
 * A calendar page with two rings and five dots for days.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M5 6h14v14H5zM5 10.5h14M8.5 4v4M15.5 4v4M8.7 14h.01M12 14h.01M15.3 14h.01M8.7 17h.01M12 17h.01"/>',
};
