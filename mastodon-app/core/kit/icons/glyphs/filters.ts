/**
 * Three centred bars that shorten downwards: 16, 10 and 4 wide.
 */
export const glyph = {
  width: 24,
  height: 24,
  body: '<path d="M4 7h16M7 12h10M10 17h4"/>',
};
