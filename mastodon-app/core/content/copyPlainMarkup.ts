import { parseInert } from "../util/parseInert.ts";
import { cleanAttribute, ELEMENTS } from "./markupRules.ts";

const HTML = "http://www.w3.org/1999/xhtml";
/** Pictures are a matter for the sanitiser. */
const PLAIN = new Set(ELEMENTS.filter((name) => name !== "img"));
const DEEPEST = 100;

/** Whether all within was words and plain elements, and has its copy. */
function copyChildren(from: Node, to: Node, owner: Document, depth = 0): boolean {
  return [...from.childNodes].every((node) => {
    if (node instanceof Text) return to.appendChild(owner.createTextNode(node.data));
    if (node instanceof Comment) return true;
    if (!(node instanceof Element) || node.namespaceURI !== HTML || !PLAIN.has(node.localName)) return false;
    const copy = owner.createElement(node.localName);
    for (const { name, value } of node.attributes) {
      const clean = cleanAttribute(node.localName, name, value);
      if (clean !== undefined) copy.setAttribute(name, clean);
    }
    to.appendChild(copy);
    return depth < DEEPEST && copyChildren(node, copy, owner, depth + 1);
  });
}

/**
 * Makes new nodes of server HTML that holds nothing but words and the elements that posts are made of, as nearly every post
 * does. They have only what the rules name, so nothing in them runs. Gives nothing for any other HTML: the sanitiser
 * knows what to do with that.
 */
export function copyPlainMarkup(html: string): DocumentFragment | undefined {
  const source = parseInert(html);
  const copy = source.ownerDocument.createDocumentFragment();
  return copyChildren(source, copy, source.ownerDocument) ? copy : undefined;
}
