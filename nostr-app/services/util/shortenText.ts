/**
 * For places that cut a text after some lines: layout looks at all of it, and searches seconds for a font where letters that
 * the device can't draw stand among others without end.
 */
export function shortenText(text: string, maxLength: number): string {
  if (text.length <= maxLength) return text;
  // Half a sign would be left.
  return `${text.slice(0, maxLength).replace(/[\uD800-\uDBFF]$/, "")}…`;
}
