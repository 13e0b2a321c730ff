import { parseInert } from "../util/parseInert.ts";
import { EMOJI_CLASS, type EmojiPicture, REDUCED_MOTION } from "./customEmoji.ts";
import { listTextNodes, replaceInText } from "./enhance/textNodes.ts";

function setAttributes(element: Element, attributes: Record<string, string>): void {
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, value);
}

function createPicture(owner: Document, { shortcode, url, staticUrl }: EmojiPicture): Element {
  const picture = owner.createElement("picture");
  if (staticUrl) {
    const still = owner.createElement("source");
    setAttributes(still, { srcset: staticUrl, media: REDUCED_MOTION });
    picture.append(still);
  }
  const image = owner.createElement("img");
  setAttributes(image, {
    class: EMOJI_CLASS,
    alt: `:${shortcode}:`,
    title: shortcode,
    width: "16",
    height: "16",
    loading: "lazy",
    decoding: "async",
    fetchpriority: "low",
    src: url,
  });
  picture.append(image);
  return picture;
}

/** Puts pictures in place of the shortcodes in the text of these nodes. They must not be part of the page. */
export function emojifyNodes(root: DocumentFragment, emojis: readonly EmojiPicture[]): void {
  const known = new Map(
    emojis.filter(({ shortcode, url }) => shortcode && url).map((emoji) => [emoji.shortcode, emoji]),
  );
  if (known.size === 0) return;
  const shortcodes = [...known.keys()].map((shortcode) => shortcode.replace(/[^\w]/g, "\\$&"));
  const pattern = new RegExp(`:(${shortcodes.join("|")}):`, "g");
  for (const node of listTextNodes(root)) {
    if (!node.data.includes(":")) continue;
    replaceInText(node, pattern, (_match, shortcode) => {
      const emoji = known.get(shortcode);
      return emoji && createPicture(root.ownerDocument, emoji);
    });
  }
}

/** HTML with pictures in place of the shortcodes in its text. It cleans nothing: server HTML goes through `sanitizeHTML` first. */
export function emojifyText(html: string, emojis: readonly EmojiPicture[] = []): string {
  if (!html.includes(":") || emojis.length === 0) return html;
  const container = document.implementation.createHTMLDocument("").body;
  const nodes = parseInert(html);
  emojifyNodes(nodes, emojis);
  container.append(nodes);
  return container.innerHTML;
}
