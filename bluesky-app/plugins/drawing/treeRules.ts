/** What plugins may draw. Everything else is replaced by something plain or left out. */

export type Namespace = "html" | "svg";

const ALLOWED_TAGS: ReadonlySet<string> = new Set([
  ...["div", "span", "p", "h1", "h2", "h3", "h4", "ul", "ol", "li", "strong", "em", "b", "i"],
  ...["code", "pre", "br", "hr", "button", "input", "select", "option", "label", "textarea", "a"],
  ...["plugin-profiles-list", "plugin-posts-feed", "plugin-icon", "plugin-blob-image", "toggle-switch"],
]);
const ALLOWED_ATTRS: ReadonlySet<string> = new Set([
  ...["class", "title", "role", "lang", "dir", "type", "value", "placeholder"],
  ...["checked", "selected", "disabled", "name", "for", "id", "href"],
]);
const SVG_ALLOWED_TAGS: ReadonlySet<string> = new Set([
  ...["svg", "g", "path", "rect", "circle", "ellipse", "line", "polyline", "polygon", "title", "desc"],
]);
const SVG_ALLOWED_ATTRS: ReadonlySet<string> = new Set([
  ...["viewBox", "preserveAspectRatio", "width", "height", "x", "y", "x1", "y1", "x2", "y2", "cx", "cy"],
  ...["r", "rx", "ry", "d", "points", "transform", "class", "role", "fill", "fill-rule", "fill-opacity"],
  ...["stroke", "stroke-width", "stroke-linecap", "stroke-linejoin", "stroke-dasharray", "stroke-opacity"],
  ...["opacity", "color"],
]);
const ALLOWED_EVENTS: ReadonlySet<string> = new Set(["click", "change", "input"]);

type Warn = (text: string) => void;

const isDrawing = (tag: unknown) => typeof tag === "string" && tag.toLowerCase() === "svg";

export function resolveChildNamespace(parent: Namespace, node: { tag: string }): Namespace {
  return parent === "svg" || isDrawing(node.tag) ? "svg" : "html";
}

export function resolveTag(tag: string, warn?: Warn): string {
  const folded = tag.toLowerCase();
  if (ALLOWED_TAGS.has(folded)) return folded;
  warn?.(`tried to render disallowed tag <${folded}>`);
  return "span";
}

export function resolveSvgTag(tag: string, warn?: Warn): string {
  if (SVG_ALLOWED_TAGS.has(tag)) return tag;
  warn?.(`tried to render disallowed SVG tag <${tag}>`);
  return "g";
}

const hasFreePrefix = (name: string) => name.startsWith("data-") || name.startsWith("aria-");

/** `tag` is the created element's: elements of the client also take what they observe. */
export function isAllowedAttr(name: string, tag: string): boolean {
  if (ALLOWED_ATTRS.has(name) || hasFreePrefix(name)) return true;
  const elementClass = tag.includes("-") ? customElements.get(tag) : undefined;
  if (!elementClass || !("observedAttributes" in elementClass)) return false;
  const { observedAttributes } = elementClass;
  return Array.isArray(observedAttributes) && observedAttributes.includes(name);
}

export const isAllowedSvgAttr = (name: string): boolean => SVG_ALLOWED_ATTRS.has(name) || hasFreePrefix(name);
export const isAllowedEvent = (name: string): boolean => ALLOWED_EVENTS.has(name);

export function isSafeHref(href: unknown): href is string {
  return typeof href === "string" && URL.canParse(href) && new URL(href).protocol === "https:";
}

export function isExternalHref(href: string): boolean {
  return URL.canParse(href) && new URL(href).origin !== window.location.origin;
}
