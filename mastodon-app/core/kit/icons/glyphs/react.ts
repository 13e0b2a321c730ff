/**
 * A hand with its thumb up, the cuff at the left.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M4.5 11h3v8.5h-3M7.5 11.5 11 4.5c1.9 0 2.7 1.2 2.4 3L12.9 10h6.3l-1.5 7.8c-.2 1.1-.9 1.7-2 1.7H7.5"/>',
};
