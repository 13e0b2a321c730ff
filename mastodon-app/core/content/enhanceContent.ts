import { memoize } from "../util/memoize.ts";
import type { EmojiPicture } from "./customEmoji.ts";
import { emojifyNodes } from "./emojifyText.ts";
import { formatCodeBlocks, formatInlineCode } from "./enhance/code.ts";
import { markHashtagStuffing } from "./enhance/hashtagStuffing.ts";
import { openOutside, shortenAddress } from "./enhance/links.ts";
import { MentionMarker } from "./enhance/mentions.ts";
import { linkTwitterMentions, NAMES_TWITTER } from "./enhance/twitterMentions.ts";
import { parseSafely } from "./sanitizeHTML.ts";

export interface EnhanceOptions {
  /** The custom emoji of the post or account */
  emojis?: readonly EmojiPicture[];
  /** Gives nodes in place of HTML. */
  returnDOM?: boolean;
  /** Gets the nodes once the caller has its answer. */
  postEnhanceDOM?: (container: DocumentFragment) => void;
}

function noteAspectRatio(image: HTMLImageElement): void {
  const width = Number(image.getAttribute("width")) || image.naturalWidth;
  const height = Number(image.getAttribute("height")) || image.naturalHeight;
  if (width && height) image.style.setProperty("--original-aspect-ratio", `${width}/${height}`);
}

function wrapLooseText(root: DocumentFragment): void {
  for (const node of [...root.childNodes]) {
    if (!(node instanceof Text) || node.data.trim() === "") continue;
    const span = root.ownerDocument.createElement("span");
    node.replaceWith(span);
    span.append(node);
  }
}

/** The steps build on each other, in this order. A cheap look at the text decides which can change anything. */
function createEnhanced(html: string, emojis: readonly EmojiPicture[]): DocumentFragment {
  const root = parseSafely(html);
  if (/<a/i.test(html)) {
    const links = root.querySelectorAll("a");
    const mentions = new MentionMarker();
    for (const link of links) {
      openOutside(link);
      shortenAddress(link);
      mentions.mark(link);
    }
  }
  if (html.includes(":") && emojis.length > 0) emojifyNodes(root, emojis);
  if (html.includes("```")) formatCodeBlocks(root);
  if (html.includes("`")) formatInlineCode(root);
  if (NAMES_TWITTER.test(html)) linkTwitterMentions(root);
  if (/[#＃]/.test(html)) markHashtagStuffing(root);
  if (/<img/i.test(html)) for (const image of root.querySelectorAll("img")) noteAspectRatio(image);
  wrapLooseText(root);
  return root;
}

const enhanceNodes = memoize(createEnhanced);

const enhanceText = memoize((html: string, emojis: readonly EmojiPicture[]): string => {
  const container = document.implementation.createHTMLDocument("").body;
  container.append(enhanceNodes(html, emojis).cloneNode(true));
  return container.innerHTML;
});

/**
 * Server HTML as it is shown: cleaned, its links leading outside, people and hashtags marked for `handleContentLinks`, custom
 * emoji as pictures, code as code.
 */
export function enhanceContent(html: string, options: EnhanceOptions & { returnDOM: true }): DocumentFragment;
export function enhanceContent(html: string, options?: EnhanceOptions & { returnDOM?: false }): string;
export function enhanceContent(html: string, options: EnhanceOptions = {}): DocumentFragment | string {
  const { emojis = [], returnDOM = false, postEnhanceDOM } = options;
  if (!returnDOM && !postEnhanceDOM) return html && enhanceText(html, emojis);
  // Everybody gets nodes of their own: putting them into the page takes them out of the fragment.
  const nodes = document.importNode(enhanceNodes(html, emojis), true);
  if (postEnhanceDOM) queueMicrotask(() => postEnhanceDOM(nodes));
  return returnDOM ? nodes : enhanceText(html, emojis);
}
