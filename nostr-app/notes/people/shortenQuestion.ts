/** Asks with other words, and with the same marks around them: languages have marks of their own. */
export function shortenQuestion(question: string, words: string): string {
  const [, start = "", end = ""] = /^(¿?).*?(\s?[?؟？]?)$/su.exec(question) ?? [];
  return start + words + end;
}
