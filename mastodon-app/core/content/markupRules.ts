import { parseURL } from "../util/domain.ts";

/** What posts and biographies are made of, with the attributes that each element may have besides the common ones. */
export const OWN_ATTRIBUTES: Record<string, string[]> = {
  a: ["href", "rel", "target"],
  img: ["src", "alt", "width", "height"],
};

export const COMMON_ATTRIBUTES = [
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

export const ELEMENTS =
  "p div br hr a span em strong b i u s del sub sup small code pre blockquote ul ol li h1 h2 h3 h4 h5 h6 ruby rt rp time img".split(
    " ",
  );

/** The client finds its own elements by class, so strangers get none but these. */
const CLASSES = new Set(["mention", "hashtag", "u-url", "invisible", "ellipsis", "quote-inline"]);

const SCHEMES: Record<string, Set<string>> = {
  href: new Set(["http:", "https:", "mailto:", "tel:", "xmpp:", "magnet:", "gemini:"]),
  src: new Set(["http:", "https:"]),
};

function keepWords(text: string, isKept: (word: string) => boolean): string {
  return text.split(/\s+/).filter(isKept).join(" ");
}

/** The value that an attribute may have; none takes it away. */
export function cleanAttribute(element: string, name: string, value: string): string | undefined {
  const isOwn = OWN_ATTRIBUTES[element]?.includes(name);
  if (!isOwn && !COMMON_ATTRIBUTES.includes(name)) return undefined;
  const schemes = SCHEMES[name];
  if (schemes) return schemes.has(parseURL(value)?.protocol ?? "") ? value : undefined;
  if (name === "class") return keepWords(value, (word) => CLASSES.has(word)) || undefined;
  // A page opened with "opener" could send this one elsewhere.
  if (name === "rel") return keepWords(value, (word) => word.toLowerCase() !== "opener") || undefined;
  return value;
}
