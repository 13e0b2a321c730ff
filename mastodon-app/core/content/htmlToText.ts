import { parseInert } from "../util/parseInert.ts";

export interface HtmlToTextOptions {
  /** Changes the parsed content before it is read. */
  preProcess?: (content: DocumentFragment) => void;
  /** Leaves out what servers hide of long links. */
  truncateLinks?: boolean;
}

/** The words of a post or a biography, with an empty line between paragraphs. */
export function htmlToText(
  html: string | null | undefined,
  { preProcess, truncateLinks = true }: HtmlToTextOptions = {},
): string {
  if (!html) return "";
  const content = parseInert(html.replace(/<\/p>/gi, "$&\n\n").replace(/<\/li>/gi, "$&\n"));
  for (const line of content.querySelectorAll("br")) line.replaceWith("\n");
  preProcess?.(content);
  if (truncateLinks) {
    for (const hidden of content.querySelectorAll(".invisible")) hidden.remove();
    for (const shortened of content.querySelectorAll(".ellipsis")) shortened.append("…");
  }
  return (content.textContent ?? "").replace(/[\r\n]{3,}/g, "\n\n").trim();
}
