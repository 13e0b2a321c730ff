/**
 * A speech bubble holding two slanting strokes as quotation marks.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M4.5 5h15v11.5H12L7.5 20v-3.5h-3zM10.8 9l-1 3.5M14.7 9l-1 3.5"/>',
};
