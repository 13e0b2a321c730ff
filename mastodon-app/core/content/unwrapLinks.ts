import { parseInert } from "../util/parseInert.ts";

/** Keeps of the links in clean HTML only what they look like, for content that lies in a link as a whole. */
export function unwrapLinks(html: string): string {
  const container = document.implementation.createHTMLDocument("").body;
  container.append(parseInert(html));
  for (const link of container.querySelectorAll("a")) {
    const span = container.ownerDocument.createElement("span");
    span.className = link.className;
    span.append(...link.childNodes);
    link.replaceWith(span);
  }
  return container.innerHTML;
}
