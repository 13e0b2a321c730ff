import createDOMPurify, { type Config } from "dompurify";
import { COMMON_ATTRIBUTES, cleanAttribute, ELEMENTS, OWN_ATTRIBUTES } from "./markupRules.ts";

const CONFIG: Config & { RETURN_DOM_FRAGMENT: true } = {
  ALLOWED_TAGS: ELEMENTS,
  ALLOWED_ATTR: [...COMMON_ATTRIBUTES, ...Object.values(OWN_ATTRIBUTES).flat()],
  ALLOW_DATA_ATTR: false,
  ALLOW_ARIA_ATTR: false,
  // Addresses are checked below.
  ALLOWED_URI_REGEXP: /^/,
  // Of any other element the words stay.
  FORBID_CONTENTS:
    "script style iframe frame frameset noframes noembed noscript object embed template xmp plaintext".split(
      " ",
    ),
  RETURN_DOM_FRAGMENT: true,
};

/** An instance of its own, so that nobody else's hooks or settings weaken it. */
const purifier = createDOMPurify(window);
purifier.setConfig(CONFIG);

purifier.addHook("uponSanitizeAttribute", (node, event) => {
  const value = cleanAttribute(node.localName, event.attrName, event.attrValue);
  if (value === undefined) event.keepAttr = false;
  else event.attrValue = value;
});

/** Server HTML as nodes that are safe to put into the page. Until then no picture in them loads. */
export function parseSafely(html: string): DocumentFragment {
  const nodes = purifier.sanitize(html, CONFIG) ?? document.createDocumentFragment();
  // Of a picture whose address was refused nothing is left to see.
  for (const image of nodes.querySelectorAll("img:not([src])")) image.remove();
  return nodes;
}

/** The one way for server HTML into the page: what posts are made of stays, nothing in it runs or looks like the client. */
export function sanitizeHTML(html: string): string {
  const container = document.implementation.createHTMLDocument("").body;
  container.append(parseSafely(html));
  return container.innerHTML;
}
