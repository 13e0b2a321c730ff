/** A block of code, or the last line of a quote. */
const CODE_OR_QUOTE_END = /^ {0,3}(```|~~~)[\s\S]*?^ {0,3}\1|^ {0,3}>.*\r?\n(?! {0,3}>)/gm;

/** Ends each quote with its lines. Markdown lets it go on in the next one, which holds the author's own answer. */
export const endQuotes = (text: string): string =>
  text.replace(CODE_OR_QUOTE_END, (found, fence?: string) => (fence ? found : `${found}\n`));
