/**
 * A page with a folded upper right corner and two text lines.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M6 4h8l4.5 4.5V20H6zM14 4v4.5h4.5M9.3 12.5h6M9.3 16h3.7"/>',
};
