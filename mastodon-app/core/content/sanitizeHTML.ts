import createDOMPurify, { type Config } from "dompurify";
import { parseURL } from "../util/domain.ts";

/** What posts and biographies are made of, with the attributes that each element may have besides the common ones. */
const OWN_ATTRIBUTES: Record<string, string[]> = {
  a: ["href", "rel", "target"],
  img: ["src", "alt", "width", "height"],
};

const COMMON_ATTRIBUTES = [
  "lang",
  "dir",
  "title",
  "translate",
  "start",
  "reversed",
  "value",
  "datetime",
  "class",
];

const ELEMENTS =
  "p div br hr a span em strong b i u s del sub sup small code pre blockquote ul ol li h1 h2 h3 h4 h5 h6 ruby rt rp time img";

/** The client finds its own elements by class, so strangers get none but these. */
const CLASSES = new Set(["mention", "hashtag", "u-url", "invisible", "ellipsis", "quote-inline"]);

const SCHEMES: Record<string, Set<string>> = {
  href: new Set(["http:", "https:", "mailto:", "tel:", "xmpp:", "magnet:", "gemini:"]),
  src: new Set(["http:", "https:"]),
};

const CONFIG: Config & { RETURN_DOM_FRAGMENT: true } = {
  ALLOWED_TAGS: ELEMENTS.split(" "),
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

function keepWords(text: string, isKept: (word: string) => boolean): string {
  return text.split(/\s+/).filter(isKept).join(" ");
}

/** The value that an attribute may have; none takes it away. */
function cleanAttribute(element: string, name: string, value: string): string | undefined {
  const isOwn = OWN_ATTRIBUTES[element]?.includes(name);
  if (!isOwn && !COMMON_ATTRIBUTES.includes(name)) return undefined;
  const schemes = SCHEMES[name];
  if (schemes) return schemes.has(parseURL(value)?.protocol ?? "") ? value : undefined;
  if (name === "class") return keepWords(value, (word) => CLASSES.has(word)) || undefined;
  // A page opened with "opener" could send this one elsewhere.
  if (name === "rel") return keepWords(value, (word) => word.toLowerCase() !== "opener") || undefined;
  return value;
}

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
