/**
 * A square robot head with antenna, two eyes and side ears.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M5 9h14v10.5H5zM12 9V5.5M12 5h.01M9.5 13v2M14.5 13v2M2.8 12.5v3.5M21.2 12.5v3.5"/>',
};
