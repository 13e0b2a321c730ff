const MAX_LENGTH = 4;
/** Families and flags are one sign made of many characters; so is a letter under a pile of accents. */
const MAX_SIGN_LENGTH = 20;

/** Whether the text is short enough to stand in the place of an icon. */
export function isShortReaction(content: string): boolean {
  if (content.length <= MAX_LENGTH) return true;
  return content.length <= MAX_SIGN_LENGTH && [...new Intl.Segmenter().segment(content)].length === 1;
}
