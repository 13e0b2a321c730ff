import type { Link, Nodes, PhrasingContent } from "mdast";
import { cutText } from "../tokens/parseContent.ts";
import { urlParser } from "../tokens/parsers.ts";

/** Behind which an address may end: "、", an emoji, or the words of a language without spaces. */
const FOREIGN_SIGN = /\P{ASCII}/u;

const createLink = (url: string): Link => ({ type: "link", url, children: [{ type: "text", value: url }] });

/**
 * Markdown ends a bare address at the next white space, which many languages don't write: it ends where it would in a plain
 * note.
 */
export function endBareLinks(node: Nodes): PhrasingContent[] | Nodes {
  if (node.type !== "link" || !FOREIGN_SIGN.test(node.url)) return node;
  const [text] = node.children;
  const isBare = text?.type === "text" && text.value === node.url;
  // What stands in brackets ends with them.
  if (!isBare || text.position?.start.offset !== node.position?.start.offset) return node;
  return cutText(node.url, [urlParser]).map(({ type, data }) =>
    type === "text" ? { type, value: data } : createLink(data),
  );
}
